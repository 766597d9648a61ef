#pragma once

#include "plugin/live/link/worker_jobs.h"

#include <QWidget>

class CKestoAutoData;
class QLayout;

/// The base of the pages of the live window, which owns the data set. It has taken over what concerns the
/// data set before a page gets the result.
class Page_BaseView : public QWidget
{
    Q_OBJECT
public:
    explicit Page_BaseView(const CKestoAutoData &data, QWidget *parent = nullptr);

    virtual void OnWorkerData(const WorkerResult &result) = 0;
    /// The device is known now.
    virtual void PreparePage() = 0;
    /// Asked before the user leaves the page, by whatever way; a page that records asks him.
    virtual bool mayLeave() { return true; }
    /// On every way out, also a failed link and the end of the program; asks nothing.
    virtual void left() {}
    /// Raises the foot by what is hidden below the window, so that its buttons stay on screen.
    void liftFoot(int pixels);

signals:
    /// Back to the panel.
    void cancelled();

protected:
    void paintEvent(QPaintEvent *event) override;
    /// From a button that goes grey or away, the focus comes back to the page: Return would press the next
    /// one.
    bool focusNextPrevChild(bool next) override;
    /// Buttons below all that the page draws.
    void setFoot(QLayout *buttons);
    /// Where the drawing ends.
    int footTop() const;

    const CKestoAutoData &m_data;

private:
    QWidget *m_foot = nullptr;
};
