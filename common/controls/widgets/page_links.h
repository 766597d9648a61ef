#pragma once

#include <QWidget>

class QBoxLayout;

/// A panel of links to pages, below or beside each other.
class CNavigationCtrl : public QWidget
{
    Q_OBJECT
public:
    explicit CNavigationCtrl(Qt::Orientation direction = Qt::Vertical, QWidget *parent = nullptr);

    /// Page -1 makes a grey entry that leads nowhere. An index in use is replaced.
    void AddNavigationLabels(int index, const QString &label, int page);
    void Clean();
    int GetWidth() const { return sizeHint().width(); }
    int GetHeight() const { return sizeHint().height(); }

signals:
    void pageRequested(int page);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void removeEntry(int index);

    QBoxLayout *m_entries;
};
