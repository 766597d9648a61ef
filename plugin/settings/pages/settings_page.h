#pragma once

#include "plugin/settings/rules/settings_edit.h"

#include <QWidget>

#include <functional>
#include <vector>

class CGroupCheck;
class QBoxLayout;
class QCheckBox;
class QComboBox;
class ValueBar;

/// A page of the settings editor. It holds no value: each of its controls passes an edit on to the rules,
/// and then all pages show the record anew.
class CKestoDLGBase : public QWidget
{
    Q_OBJECT
public:
    /// The rules outlive the page.
    explicit CKestoDLGBase(SettingsEdit &edit, QWidget *parent = nullptr);

    void showRecord();
    /// Passes on what is still being typed.
    virtual void finishInput() {}
    /// The access code has been given.
    virtual void unlockExpertSettings() {}

signals:
    void edited();

protected:
    using Value = SettingsEdit::Value;
    using Group = SettingsEdit::Group;

    /// A frame, with its tick when a card is edited, and the column for its controls.
    struct Box {
        CGroupCheck *frame;
        QBoxLayout *rows;
    };
    /// Of a list or a row of radio buttons; `key` is what the rules call it.
    struct Entry {
        QString text;
        int key;
        QString name = {}; ///< of a radio button
        bool operator==(const Entry &) const = default;
    };
    /// How a control reads its choice from the rules and passes a new one on.
    struct Choice {
        std::function<int()> current;
        std::function<void(int)> choose;
    };

    Box box(Txt title, const QString &name, Group group);
    ValueBar *bar(Value value, const QString &caption, const QString &name);
    QComboBox *list(const QString &name, std::function<std::vector<Entry>()> entries, Choice choice);
    QWidget *radios(const std::vector<Entry> &entries, Choice choice,
                    Qt::Orientation orientation = Qt::Horizontal);
    QCheckBox *checkBox(const QString &caption, const QString &name, Choice choice);
    /// A caption, in line with those of the bars, and its control.
    static QWidget *row(Txt caption, QWidget *control);
    /// Runs whenever the record is shown.
    void whenShown(std::function<void()> show) { m_shows.push_back(std::move(show)); }

    SettingsEdit &m_edit;

private:
    std::vector<std::function<void()>> m_shows;
};
