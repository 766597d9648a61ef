#include "gearbase/dialogs/preferences/provider_dialog.h"

#include "common/controls/style/look.h"
#include "common/controls/style/picture_file.h"
#include "common/controls/widgets/text_fields.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/texts/notifier.h"

#include <QFileDialog>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPainter>
#include <QPlainTextEdit>
#include <QPushButton>

/// A picture in a frame, as large as fits.
class LogoView : public QWidget
{
public:
    LogoView() { setMinimumSize(180, 180); }

    void setImage(const QImage &image)
    {
        m_image = image;
        update();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        constexpr QColor frame(255, 212, 140);
        const QRect area = rect().adjusted(1, 1, -1, -1);
        QRect place(QPoint(),
                    m_image.isNull() ? area.size() : m_image.size().scaled(area.size(), Qt::KeepAspectRatio));
        place.moveCenter(area.center());
        QPainter painter(this);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.fillRect(place.adjusted(-1, -1, 1, 1), frame);
        painter.fillRect(place, look::panel);
        painter.drawImage(place, m_image);
    }

private:
    QImage m_image;
};

CSetProviderDataDlg::CSetProviderDataDlg(const CIniMgr::Provider &provider, const QString &logoFolder,
                                         QWidget *parent)
    : CQDVDialog(parent), m_provider(provider), m_logoFolder(logoFolder), m_name(new CMyEdit),
      m_technician(new QLineEdit), m_address(new QPlainTextEdit), m_logo(new LogoView),
      m_browse(new QPushButton), m_erase(new QPushButton(text(Txt::Erase)))
{
    setWindowTitle(text(Txt::ProviderLogo));
    auto *note = new QLabel(text(Txt::MentionHereTextAndPictureToBe));
    note->setWordWrap(true);
    auto *groups = new QHBoxLayout;
    groups->setSpacing(look::margin);
    groups->addWidget(buildDescription(), 1);
    groups->addWidget(buildLogo());
    auto *layout = columnWithMargins(this);
    layout->addWidget(note);
    layout->addLayout(groups, 1);
    layout->addWidget(addButtons());
    setMinimumWidth(680);
    showLogo(provider.logoFile);
    m_name->setFocus();
}

QWidget *CSetProviderDataDlg::buildDescription()
{
    auto *box = new QGroupBox(text(Txt::DescriptionOfTheProvider));
    m_name->setObjectName("name");
    m_name->setText(m_provider.name);
    m_technician->setObjectName("technician");
    m_technician->setText(m_provider.techName);
    m_address->setObjectName("address");
    m_address->setTabChangesFocus(true);
    m_address->setPlainText(m_provider.freeText);
    auto *form = new QFormLayout(box);
    form->setSpacing(look::gap);
    form->addRow(text(Txt::Name), m_name);
    form->addRow(text(Txt::TechnicianName), m_technician);
    form->addRow(text(Txt::Address_2025), m_address);
    return box;
}

QWidget *CSetProviderDataDlg::buildLogo()
{
    auto *box = new QGroupBox(text(Txt::ProviderLogo));
    m_browse->setObjectName("browse");
    m_browse->setAutoDefault(false);
    m_erase->setObjectName("erase");
    m_erase->setAutoDefault(false);
    connect(m_browse, &QPushButton::clicked, this, &CSetProviderDataDlg::browse);
    connect(m_erase, &QPushButton::clicked, this, [this] { showLogo({}); });
    auto *layout = new QGridLayout(box);
    layout->setSpacing(look::gap);
    layout->addWidget(m_logo, 0, 0, 1, 2);
    layout->addWidget(m_browse, 1, 0);
    layout->addWidget(m_erase, 1, 1);
    return box;
}

void CSetProviderDataDlg::browse()
{
    const QString path = QFileDialog::getOpenFileName(this, text(Txt::ProviderLogo), m_logoFile,
                                                      pictureFilter({"bmp", "gif", "jpg", "jpeg", "png"}));
    if (path.isEmpty())
        return;
    if (CAdvBitmap().LoadPictureFile(path))
        showLogo(path);
    else
        Notifier::current().tell(formatText(Txt::UnableToOpenFile, path));
}

void CSetProviderDataDlg::showLogo(const QString &path)
{
    CAdvBitmap picture;
    m_logoFile = path;
    m_logo->setImage(!path.isEmpty() && picture.LoadPictureFile(path) ? picture.image() : QImage());
    m_browse->setText(text(picture.image().isNull() ? Txt::Browse : Txt::Modify));
    m_erase->setEnabled(!path.isEmpty());
}

/// False, and the user is told, when the chosen picture cannot be copied.
bool CSetProviderDataDlg::copyLogo()
{
    const QString target = m_logoFolder + '/' + QFileInfo(m_logoFile).fileName();
    if (m_logoFile.isEmpty() || m_logoFile == m_provider.logoFile ||
        QFileInfo(m_logoFile) == QFileInfo(target))
        return true;
    try {
        writeWholeFile(target, readWholeFile(m_logoFile));
    } catch (const FileError &error) {
        Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, error.path));
        return false;
    }
    m_logoFile = target;
    return true;
}

bool CSetProviderDataDlg::takeBack()
{
    if (!copyLogo())
        return false;
    m_provider = {m_logoFile, m_name->text(), m_technician->text(), m_address->toPlainText()};
    return true;
}
