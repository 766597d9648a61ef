#include "gearbase/analysis/pages/report_page.h"

#include "common/foundation/texts/interface_language.h"

#include <utility>

namespace
{

bool isJapanese()
{
    return InterfaceLanguage::current() == InterfaceLanguage::Japanese;
}

} // namespace

QString CKestoReportChildWnd::GetLanguageFont()
{
    return isJapanese() ? QStringLiteral("MS Mincho") : QStringLiteral("Arial");
}

TXT_FONT_STYLE CKestoReportChildWnd::emphasis()
{
    return isJapanese() ? TXT_FONT_STYLE::Normal : TXT_FONT_STYLE::Bold;
}

bool CKestoReportChildWnd::takeSelectionUpdate()
{
    return std::exchange(m_selectionUpdate, false);
}
