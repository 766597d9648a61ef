#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "common/pdf_report/reports/report_models.h"

class CComboPeriod;
class QComboBox;
class QGridLayout;
class QTreeWidget;
class QTreeWidgetItem;

/// Before a report is printed: which parts it has, in which order and over which periods.
/// The choice can be kept as a model, without the periods.
class DlgEditionReport : public CQDVDialog
{
    Q_OBJECT
public:
    /// The family is "Auto_", "Std_" or "Bil_"; the dates are those of items without a period of their own.
    DlgEditionReport(const QString &family, const CMyOleDateTime &first, const CMyOleDateTime &last,
                     QWidget *parent = nullptr);

    /// The ticked ones, in order.
    std::vector<PrintItem> GetItemToPrint() const;
    /// As it stands in the box, saved or not.
    QString modelName() const;
    /// Whether that model is stored so. False once an item was ticked, moved or given a period by hand.
    bool isStoredModel() const;

private:
    void addModelRow(QGridLayout &grid);
    void addItemList(QGridLayout &grid);
    void showModel(const ReportModel &model);
    ReportModel shownModel() const;
    void chooseModel(const QString &name);
    void saveModel();
    void moveItem(int step);
    void setPeriod(QTreeWidgetItem &row, const QString &code);
    void updateControls();

    const QString m_family;
    const CMyOleDateTime m_first, m_last;
    CReportTemplateManager m_manager;
    QComboBox *m_models;
    QTreeWidget *m_items;
    QPushButton *m_up, *m_down;
    QWidget *m_periodPanel;
    CComboPeriod *m_period;
};
