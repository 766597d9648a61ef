#pragma once

#include "common/controls/dialogs/dialog_base.h"

#include <array>
#include <cstdint>

class ChoiceBox;
class NumberField;
class QButtonGroup;
class QCheckBox;
class QRadioButton;

// Small dialogs that ask what to do to a connected device. They do nothing to it: read the answer when the
// dialog was accepted.

/// The menu of technical support. It keeps its choice from one exec() to the next.
class CBDDSAV : public CQDVDialog
{
    Q_OBJECT
public:
    enum class Choice { None = -1, Stacks, Calibration, SerialNumber, Setup };

    explicit CBDDSAV(QWidget *parent = nullptr);

    Choice choice() const;

private:
    ChoiceBox *m_choices;
};

/// The menu of the developers.
class CDlgHiddenOptions : public CQDVDialog
{
    Q_OBJECT
public:
    enum class Option {
        Shipping,
        Stacks,
        Download,
        Advanced,
        Sampling,
        Console,
        NoWait,
        Motor,
        LastSettings,
        RamCopy
    };

    explicit CDlgHiddenOptions(QWidget *parent = nullptr);

    Option option() const;

private:
    ChoiceBox *m_options;
};

/// How much of a device's data is to be erased.
class CDeviceDataConfigurationDlg : public CQDVDialog
{
    Q_OBJECT
public:
    enum class Erase { Sessions = 1, SessionsAndGlobalData, NewPatient };

    explicit CDeviceDataConfigurationDlg(QWidget *parent = nullptr);

    Erase eraseMode() const;

private:
    QLayout *buildChoice(Erase mode, const QString &name, Txt caption, Txt explanation);

    QButtonGroup *m_modes;
};

/// The serial number of a device and its hour counter, 0 to 65535.
class CDlgSNandCounterChange : public CQDVDialog
{
    Q_OBJECT
public:
    CDlgSNandCounterChange(const QString &serialNumber, std::uint32_t hours, QWidget *parent = nullptr);

    QString GetSerialNumber() const;
    std::uint32_t GetCounterH() const;

protected:
    bool takeBack() override;

private:
    QLineEdit *m_serialNumber;
    NumberField *m_hours;
};

/// Whether a device sends its signals unasked, and how often.
class CDlgSetStreamingMode : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CDlgSetStreamingMode(bool showFrequency, QWidget *parent = nullptr);

    bool IsStreamingMode() const;
    /// 10 or 25 Hz; -1 without streaming.
    int GetStreamingFrequency() const;

private:
    QCheckBox *m_streaming;
    QRadioButton *m_slow;
};

/// Which of the eight sampled channels are drawn: one bit each, the first channel in the lowest.
class CBDDChannelDisplaySelect : public CQDVDialog
{
    Q_OBJECT
public:
    /// Of the channels' curves, and of the frames round their check boxes.
    static constexpr std::array<QColor, 8> colours{{{0, 0, 0},
                                                    {128, 128, 128},
                                                    {0, 0, 255},
                                                    {0, 255, 255},
                                                    {192, 192, 192},
                                                    {0, 255, 0},
                                                    {255, 0, 255},
                                                    {255, 0, 0}}};

    explicit CBDDChannelDisplaySelect(std::uint8_t channels, QWidget *parent = nullptr);

    std::uint8_t channels() const;

private:
    std::array<QCheckBox *, 8> m_channels{};
};
