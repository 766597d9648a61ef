#pragma once

#include "common/controls/lists/tick_rows.h"

#include <QWidget>

class QComboBox;
class QLabel;
class QTreeWidget;
class QTreeWidgetItem;

/// Nights that unfold into their periods, all with ticks and columns of text. The owner adds the rows, builds
/// the list and reads the ticks back by key.
class CListTreeNavCtrl : public QWidget
{
    Q_OBJECT
public:
    enum Style {
        Plain = 0,
        FirstLastButtons = 1,
        RootCombo = 2,    ///< a box below the list leads to a night
        OrderByTitle = 4, ///< a click on the first title turns the order around
        ResizableColumns = 8,
    };

    explicit CListTreeNavCtrl(int style = Plain, QWidget *parent = nullptr);

    void SetColumns(const QStringList &titles);
    /// These two answer false while the list is built and without columns.
    bool AddRoot(const QString &rootKey, const QString &label);
    /// Also false for more texts than one above the titles, for no text and for an unknown night.
    bool AddDetail(const QString &rootKey, const QString &detailKey, const std::vector<QString> &texts,
                   bool checked);
    /// In the order of the keys, or the latest first. False when the list is built already.
    bool Build(bool reverse);
    /// Rows and ticks stay for the next Build().
    bool Unbuild();
    /// Replaces a text of a built list, from the second column on.
    bool ChangeItem(const QString &rootKey, const QString &detailKey, int column, const QString &text);

    /// Nothing for an unknown key.
    std::optional<bool> GetCheck(const QString &rootKey) const { return m_rows.rootChecked(rootKey); }
    std::optional<bool> GetCheck(const QString &rootKey, const QString &detailKey) const;
    /// A night is ticked with all its periods.
    bool SetCheck(const QString &rootKey, bool checked);
    bool SetCheck(const QString &rootKey, const QString &detailKey, bool checked);
    void SetCheckAll(bool checked);
    void SetComboLabel(const QString &text);

protected:
    /// What a click on the tick of a night or period changes.
    virtual void toggleRoot(TickRows &rows, const QString &rootKey);
    virtual void toggleDetail(TickRows &rows, const TickRows::DetailKey &key);

private:
    void addNavigation();
    void addItems();
    void showTicks();
    void tickClicked(QTreeWidgetItem *item);
    void showEnd(bool last);
    QTreeWidgetItem *findItem(const TickRows::DetailKey &key) const;

    int m_style;
    TickRows m_rows;
    bool m_built = false, m_reverse = false;
    QTreeWidget *m_tree;
    QLabel *m_comboLabel = nullptr;
    QComboBox *m_combo = nullptr;
};

/// The list of oximetry periods: the ticked ones always form one run.
class COxyPeriodsListTreeNavCtrl : public CListTreeNavCtrl
{
    Q_OBJECT
public:
    using CListTreeNavCtrl::CListTreeNavCtrl;

protected:
    void toggleRoot(TickRows &rows, const QString &rootKey) override { rows.toggleRootInRun(rootKey); }
    void toggleDetail(TickRows &rows, const TickRows::DetailKey &key) override
    {
        rows.toggleDetailInRun(key);
    }
};
