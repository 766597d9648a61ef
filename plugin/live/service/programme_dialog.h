#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "plugin/live/service/set_point_programme.h"

#include <array>

class NumberField;
class QCheckBox;
class QLabel;

/// Asks for a programme of set points, as a ramp or as a series. It keeps what was typed from one exec() to
/// the next.
class CDlgSpeedProg : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CDlgSpeedProg(QWidget *parent = nullptr);

    /// Fields that are 0, or were meant for the other kind of set point, get these values.
    void SetParameters(bool isPressure, int lowest, int highest, int step);
    /// After OK: begins in a second.
    SetPointProgramme programme() const;

protected:
    bool takeBack() override;

private:
    enum Field { Start, Arrival, Step, Hold, FieldCount };
    struct Row {
        QLabel *label, *unit;
        NumberField *field;
    };

    int value(Field field) const;
    bool refuse(QWidget *field, const QString &message);

    std::array<Row, FieldCount> m_rows{};
    QCheckBox *m_cycle;
    QLineEdit *m_series;
    bool m_isPressure = false;
    int m_lowest = 0, m_highest = 0;
    std::vector<SetPointProgramme::Step> m_steps;
};
