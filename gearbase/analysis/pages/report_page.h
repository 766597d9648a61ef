#pragma once

#include "common/foundation/values/date_time.h"
#include "common/graphs/canvas/text_box.h"

#include <QMargins>
#include <QWidget>

#include <vector>

class CPDFDocument;
struct PrintItem;

/// Nights at midnight, ascending.
using Days = std::vector<CMyOleDateTime>;

/// The base of every page of the analysis. A page knows no view: what needs a window it asks for by a signal.
/// It can be printed without ever having been shown.
class CKestoReportChildWnd : public QWidget
{
    Q_OBJECT
public:
    /// What the view leaves free around a page.
    static constexpr QMargins margins{2, 2, 10, 10};

    explicit CKestoReportChildWnd(QWidget *parent = nullptr) : QWidget(parent) {}

    /// The next UpdateSelection() has work to do. A new page starts marked.
    void NeedSelectionUpdate() { m_selectionUpdate = true; }
    /// Everything anew, from the data and the parameters.
    virtual void UpdateReport() = 0;
    virtual void UpdateSelection(const Days &days) = 0;
    /// From y on, which it advances. Throws CPDFException.
    virtual void ExportPDF(CPDFDocument &document, double &y, const PrintItem &item) = 0;
    /// The page has come on screen.
    virtual void Display() {}
    /// It is about to leave it.
    virtual void UpDateParentViewPosition() {}
    /// What the page shows, for the name of a file.
    virtual QString GetCurrentDateAndDuration() const { return QStringLiteral("-"); }
    /// Whether a person has changed how that looks.
    virtual bool isChangedByHand() const { return false; }
    virtual void ExportScreenViewPDF(CPDFDocument &, bool /*curvesOnly*/) {}
    virtual void memoriseView() {}
    virtual void openMemorisedViews() {}

    static QString GetLanguageFont();
    /// Of titles and key figures: bold, except in Japanese.
    static TXT_FONT_STYLE emphasis();

signals:
    void parametersRequested();
    void printRequested();
    void sessionRequested(const CMyOleDateTime &within);
    /// The night is given at midnight.
    void recordingRequested(const CMyOleDateTime &night);

protected:
    /// Reads the mark and clears it.
    bool takeSelectionUpdate();

private:
    bool m_selectionUpdate = true;
};
