#pragma once

#include <QGroupBox>

/// A group of settings that can be left out: its children are enabled only while it is ticked.
class CGroupCheck : public QGroupBox
{
    Q_OBJECT
public:
    using QGroupBox::QGroupBox;

    /// Shows the tick, at first unticked; without it all children stay enabled.
    void setTickShown(bool shown);
};
