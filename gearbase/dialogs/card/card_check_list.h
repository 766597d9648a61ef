#pragma once

#include <QFrame>

#include <memory>
#include <vector>

class CDeviceSDcard;
class CKestoBaseSettings;
class QGridLayout;
class QLabel;
class QScrollArea;

/// What a memory card will change on its device, one row for each item with the button that edits it.
/// It changes card and settings; writing is left to its owner.
class CMgrFormUpldCheckList : public QFrame
{
    Q_OBJECT
public:
    CMgrFormUpldCheckList(std::shared_ptr<CDeviceSDcard> card, std::shared_ptr<CKestoBaseSettings> settings,
                          QWidget *parent = nullptr);

    /// Wider than its texts need: in a narrow window the buttons stay in sight.
    QSize sizeHint() const override;

signals:
    void writeRequested();

private:
    struct Row {
        QLabel *label, *value;
    };

    void addRow(QGridLayout &grid, int position);
    QWidget *buildSettingsArea(QLabel *lines);
    QLayout *buildButtons();
    void showItems();

    const std::shared_ptr<CDeviceSDcard> m_card;
    const std::shared_ptr<CKestoBaseSettings> m_settings;
    std::vector<Row> m_rows;
    QScrollArea *m_settingsArea = nullptr;
    QWidget *m_write = nullptr;
};
