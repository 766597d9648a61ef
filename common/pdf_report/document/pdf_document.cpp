#include "common/pdf_report/document/pdf_document.h"

#include "common/controls/style/picture_file.h"
#include "common/foundation/files/profile_settings.h"
#include "common/foundation/texts/texts.h"
#include "common/foundation/values/clock.h"
#include "common/pdf_report/document/pdf_canvas.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QScopeGuard>

#include <hpdf.h>

#include <algorithm>
#include <future>

namespace
{

/// The care provider of the configuration: the logo at the left of the area, its texts beside it.
void drawProvider(Canvas &canvas, CDoubleRect area, const CTextBox &style)
{
    constexpr double widestLogo = 120, gap = 8;
    const CIniMgr::Provider provider = CIniMgr::getProviderData();
    if (CAdvBitmap logo; !provider.logoFile.isEmpty() && logo.LoadPictureFile(provider.logoFile)) {
        const QSizeF size =
            QSizeF(logo.image().size()).scaled(widestLogo, area.Height(), Qt::KeepAspectRatio);
        canvas.image(logo.image(), {area.left, area.top, area.left + size.width(), area.top + size.height()});
        area.left += size.width() + gap;
    }
    QStringList lines{provider.name, provider.techName,
                      provider.freeText.split('\n', Qt::SkipEmptyParts).join(", ")};
    lines.removeAll(QString());
    canvas.text(lines.join('\n'), area, style, Fit::Wrap);
}

bool canBeWritten(const QString &path)
{
    const QFileInfo file(path);
    if (path.isEmpty() || (file.exists() && !(file.isFile() && file.isWritable())))
        return false;
    const QFileInfo folder(file.absolutePath());
    return folder.isDir() && folder.isWritable();
}

} // namespace

CPDFDocument::CPDFDocument(quint16 language)
    : m_language(language),
      m_canvas(std::make_unique<PdfCanvas>(InterfaceLanguage::reportFont(language, CTextBox().GetFont()))),
      m_version(QCoreApplication::applicationVersion())
{
}

CPDFDocument::~CPDFDocument() = default;

void CPDFDocument::SetBMarginInfos(const QString &text, const CTextBox &style)
{
    m_footer = text;
    m_footerStyle = style;
}

void CPDFDocument::SetHeaderString(const QString &first, const QString &second, const QString &third)
{
    m_header = first + second + third;
}

bool CPDFDocument::NewDocument(const QString &path)
{
    discard();
    if (!canBeWritten(path))
        return false;
    if (m_options.passwordIsUnreadable)
        throw CPDFException(HPDF_ENCRYPT_INVALID_PASSWORD,
                            formatText(Txt::PdfPasswordUnreadable, CPDFOptions::path()));
    if (!m_options.password.isEmpty())
        m_canvas->file().protect(m_options.password);
    m_path = path;
    m_pages.push_back({m_canvas->file().addPage(), {}});
    turnTo(1);
    startPage(m_defaultSize);
    return true;
}

Canvas &CPDFDocument::canvas()
{
    return *m_canvas;
}

void CPDFDocument::requireGoOn() const
{
    if (m_goOn && !m_goOn())
        throw PdfGivenUp();
}

int CPDFDocument::AddPages(const CPDFPageSize &size, int count)
{
    if (!isOpen())
        throw CPDFException(HPDF_INVALID_DOCUMENT, "AddPage");
    for (int i = 0; i < count; ++i) {
        requireGoOn();
        m_pages.push_back({m_canvas->file().addPage(), size});
        m_canvas->file().resize(m_pages.back().handle, size.width, size.height);
        turnTo(static_cast<int>(m_pages.size()));
    }
    return static_cast<int>(m_pages.size());
}

void CPDFDocument::GotoPage(int page)
{
    if (page > std::ssize(m_pages))
        AddPages(page - static_cast<int>(m_pages.size()));
    else if (page >= 1 && page != m_current)
        turnTo(page);
}

void CPDFDocument::turnTo(int page)
{
    m_current = page;
    m_canvas->setPage(m_pages[page - 1].handle, m_pages[page - 1].size.height);
}

CPDFPageSize CPDFDocument::GetPageSize(int page) const
{
    if (page == -1)
        page = m_current;
    return page >= 1 && page <= std::ssize(m_pages) ? m_pages[page - 1].size : m_defaultSize;
}

double CPDFDocument::makeRoom(double y, double height)
{
    constexpr double tolerance = 0.01;
    const CDoubleRect area = GetPageSize().printable();
    if (y <= area.top + tolerance)
        return area.top;
    if (y < area.bottom && y + height <= area.bottom + tolerance)
        return y;
    AddPages(1);
    return m_defaultSize.top;
}

void CPDFDocument::startPage(const CPDFPageSize &size)
{
    if (!isOpen() || m_canvas->hasDrawnOn(m_pages[m_current - 1].handle)) {
        AddPages(size, 1);
        return;
    }
    Page &page = m_pages[m_current - 1];
    m_canvas->file().resize(page.handle, size.width, size.height);
    page.size = size;
    turnTo(m_current);
}

bool CPDFDocument::isBlank() const
{
    return std::ranges::none_of(m_pages, [&](const Page &page) { return m_canvas->hasDrawnOn(page.handle); });
}

void CPDFDocument::drawBottomMargin(const QString &footer)
{
    constexpr double gap = 4, numberWidth = 60, providerHeight = 34;
    const CDoubleRect area = GetPageSize().printable();
    double y = area.bottom + gap;
    m_canvas->setBlend(Blend::Normal);
    m_canvas->setPen(CColor(160, 160, 160));
    m_canvas->lines({QLineF(area.left, y, area.right, y)});
    y += gap;

    CTextBox small = m_footerStyle;
    small.SetFontSize(7);
    small.SetFontStyle(TXT_FONT_STYLE::Normal);
    small.SetFontColor(BASIC_COLOR::Black);
    small.SetVAlign(VAlign::Top);
    small.SetHAlign(HAlign::Right);
    const double line = m_canvas->text(QString("%1 / %2").arg(m_current).arg(m_pages.size()),
                                       {area.right - numberWidth, y, area.right, y}, small);
    small.SetHAlign(HAlign::Left);
    const CDoubleRect header(area.left, y, area.right - numberWidth, y + 3 * line);
    y += std::max(line, m_canvas->text(m_header, header, small, Fit::Wrap)) + gap;

    const double height = m_canvas->textSize(footer, m_footerStyle, area.Width()).height();
    m_canvas->text(footer, {area.left, y, area.right, y + height}, m_footerStyle, Fit::Overflow);
    y += height + gap;
    if (m_current == 1)
        drawProvider(*m_canvas, {area.left, y, area.right, y + providerHeight}, small);
}

void CPDFDocument::Close()
{
    if (!isOpen())
        return;
    const auto closing = qScopeGuard([this] { discard(); });
    const QString program = (text(Txt::KVO) + ' ' + m_version).trimmed();
    const QString footer =
        m_footer.isEmpty() ? program + " - " + Clock::now().Format(text(Txt::DatePattern)) : m_footer;
    for (int page = 1; page <= std::ssize(m_pages); ++page) {
        requireGoOn();
        turnTo(page);
        drawBottomMargin(footer);
    }
    const QByteArray bytes = packPatiently();
    if (m_mayWrite && !m_mayWrite())
        throw PdfGivenUp();
    PdfFile::write(m_path, bytes);
}

/// All pages are packed in one go, which takes seconds for thousands of them.
QByteArray CPDFDocument::packPatiently()
{
    std::future<QByteArray> packed = std::async(m_goOn ? std::launch::async : std::launch::deferred,
                                                [this] { return m_canvas->file().pack(); });
    bool isWanted = true;
    while (packed.wait_for(std::chrono::milliseconds(20)) == std::future_status::timeout)
        isWanted = m_goOn() && isWanted;
    QByteArray bytes = packed.get();
    if (!isWanted)
        throw PdfGivenUp();
    return bytes;
}

void CPDFDocument::discard()
{
    m_canvas->discardFile();
    m_pages.clear();
    m_current = 0;
}
