#include "gearbase/analysis/waveforms/memorised_views.h"

#include "common/controls/dialogs/dialog_base.h"
#include "common/controls/lists/column_list.h"

#include <QPushButton>
#include <QToolTip>
#include <QVBoxLayout>

namespace
{

QString durationText(const CMyOleDateTimeSpan &duration)
{
    const auto seconds = static_cast<qint64>(duration.GetTotalSeconds());
    return formatText(QStringLiteral("%02d:%02d:%02d"), seconds / 3600, seconds / 60 % 60, seconds % 60);
}

/// The list with "Display", which accepts it, "Delete" and "Close".
class MemorisedViewsDialog : public CQDVDialog
{
public:
    MemorisedViewsDialog(MemorisedViews &views, QWidget *parent) : CQDVDialog(parent), m_views(views)
    {
        setWindowTitle(text(Txt::MemorisedSelection));
        m_list->setObjectName("views");
        m_list->setHeaderLabels({text(Txt::Start), text(Txt::Duration)});
        m_list->setMinimumSize(400, 240);
        for (const MemorisedView &view : views)
            new QTreeWidgetItem(
                m_list, {view.start.GetDt().Format(text(Txt::DateTimePattern)), durationText(view.duration)});
        m_list->AdjustColonneWidth(60);

        QDialogButtonBox *buttons = addButtons(Txt::Display, Txt::Close);
        m_delete = buttons->addButton(text(Txt::Delete), QDialogButtonBox::ResetRole);
        m_delete->setObjectName("delete");
        QVBoxLayout *column = columnWithMargins(this);
        column->addWidget(m_list);
        column->addWidget(buttons);

        connect(m_delete, &QPushButton::clicked, this, &MemorisedViewsDialog::deleteChosen);
        connect(m_list, &QTreeWidget::itemDoubleClicked, this, &MemorisedViewsDialog::accept);
        connect(m_list, &QTreeWidget::itemSelectionChanged, this, &MemorisedViewsDialog::enableButtons);
        choose(0);
    }

    int chosen() const { return m_list->indexOfTopLevelItem(m_list->selectedItems().value(0)); }

private:
    void choose(int row)
    {
        m_list->setCurrentItem(m_list->topLevelItem(std::min(row, m_list->topLevelItemCount() - 1)));
        enableButtons();
    }

    void enableButtons()
    {
        okButton()->setEnabled(chosen() >= 0);
        m_delete->setEnabled(chosen() >= 0);
    }

    void deleteChosen()
    {
        const int row = chosen();
        m_views.erase(m_views.begin() + row);
        delete m_list->takeTopLevelItem(row);
        choose(row);
    }

    MemorisedViews &m_views;
    CMyCListCtrl *m_list = new CMyCListCtrl(this);
    QPushButton *m_delete;
};

} // namespace

void tellMemorised(const MemorisedViews &views, QWidget *view)
{
    QToolTip::showText(QCursor::pos(), formatText(Txt::ScreenCopiesInMemory, std::ssize(views)), view);
}

std::optional<MemorisedView> chooseMemorisedView(MemorisedViews &views, QWidget *parent)
{
    MemorisedViewsDialog dialog(views, parent);
    if (dialog.exec() != QDialog::Accepted)
        return std::nullopt;
    return views.at(dialog.chosen());
}
