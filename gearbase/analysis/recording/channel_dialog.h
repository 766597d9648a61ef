#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "gearbase/data/recording/display_layout.h"

class QGridLayout;

/// Lists the channels of a recording with the values of their slots. It stores nothing: read the layout when
/// it was accepted. What the user did not touch comes back as it was.
class ChannelDialog : public CQDVDialog
{
    Q_OBJECT
public:
    /// The layout has its slots for these channels.
    ChannelDialog(const CChannelSpecManager::Channels &channels, const CDisplayPresentation &presentation,
                  QWidget *parent = nullptr);

    const CDisplayPresentation &presentation() const { return m_presentation; }

protected:
    bool takeBack() override;

private:
    struct Bounded {
        int slot;
        QString name;
        QWidget *minimum;
    };

    void addRow(QGridLayout &grid, const ChannelSpec &channel, int slot);

    CDisplayPresentation m_presentation;
    std::vector<Bounded> m_bounded;
};
