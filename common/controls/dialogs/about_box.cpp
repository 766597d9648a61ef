#include "common/controls/dialogs/about_box.h"

#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

namespace
{

QLabel *picture(const QString &name, int size)
{
    auto *label = new QLabel;
    label->setPixmap(icon(name).pixmap(size));
    label->setAlignment(Qt::AlignCenter);
    return label;
}

QLabel *line(const QString &text, const QFont &font = look::font())
{
    auto *label = new QLabel(text);
    label->setTextFormat(Qt::PlainText);
    label->setAlignment(Qt::AlignCenter);
    label->setFont(font);
    return label;
}

/// The lines of a text without the blanks around them.
QString trimmedLines(const QString &text)
{
    QStringList lines = text.split('\n');
    for (QString &part : lines)
        part = part.trimmed();
    return lines.join('\n');
}

} // namespace

CAboutDlg::CAboutDlg(const Texts &texts, QWidget *parent) : CQDVDialog(parent)
{
    SetBackgroungColor(look::panel);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(2 * look::margin, look::margin, 2 * look::margin, look::margin);
    layout->setSpacing(look::gap);
    layout->addWidget(picture("program-logo", 96));
    layout->addWidget(line(formatText("%s : %s", text(Txt::Version).trimmed(), texts.version),
                           look::font(look::headingText, true)));
    layout->addWidget(line(texts.udi));
    layout->addSpacing(look::gap);
    layout->addWidget(picture("about-emblem", look::largeIcon));
    layout->addWidget(line(trimmedLines(text(Txt::ProgramForTherapyDevices))));
    layout->addSpacing(look::gap);

    auto *maker = new QHBoxLayout;
    maker->setSpacing(look::margin);
    maker->addStretch();
    maker->addWidget(picture("about-maker", look::largeIcon));
    auto *address = line(text(Txt::MakerAndAddress));
    address->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    maker->addWidget(address);
    maker->addStretch();
    layout->addLayout(maker);
    layout->addSpacing(look::gap);
    auto *system = line(texts.system, look::font(look::smallText));
    system->setForegroundRole(QPalette::PlaceholderText);
    layout->addWidget(system);

    QDialogButtonBox *buttons = addButtons(Txt::UserManual, Txt::Close);
    buttons->setCenterButtons(true);
    layout->addSpacing(look::gap);
    layout->addWidget(buttons);
    layout->setSizeConstraint(QLayout::SetFixedSize);
}
