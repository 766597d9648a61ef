#pragma once

#include "plugin/settings/rules/settings_edit.h"

#include <QTabWidget>

#include <array>

class CKestoDLGBase;
class QLabel;

/// The three pages of the settings editor over one record, for the dialog and for the form.
class SettingsPages : public QTabWidget
{
    Q_OBJECT
public:
    explicit SettingsPages(SettingsEdit edit, QWidget *parent = nullptr);
    ~SettingsPages() override;

    const SettingsEdit &edit() const { return m_edit; }
    /// Before the result is read: passes on what is still being typed.
    void finishInput();
    /// False while the pressure cannot rise within one inspiration.
    bool mayBeAccepted() const { return m_edit.slopeHint() == Txt{}; }
    void restoreDefaults();
    void takeAdvanced(const CKestoAutoSettings &advanced);
    /// Asks for the access code first.
    void unlockExpertSettings();
    /// The line above the pages: title, model of the device and the kind of card.
    QWidget *makeHeading(QLabel *cardLabel) const;

signals:
    void recordShown();

private:
    void showRecord();

    SettingsEdit m_edit;
    std::array<CKestoDLGBase *, 3> m_pages;
};
