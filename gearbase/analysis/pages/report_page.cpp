#include "gearbase/analysis/pages/report_page.h"

#include "common/foundation/texts/interface_language.h"

#include <utility>

QString CKestoReportChildWnd::GetLanguageFont()
{
    return InterfaceLanguage::reportFont(InterfaceLanguage::current(), "Arial");
}

TXT_FONT_STYLE CKestoReportChildWnd::emphasis()
{
    const bool isJapanese = InterfaceLanguage::current() == InterfaceLanguage::Japanese;
    return isJapanese ? TXT_FONT_STYLE::Normal : TXT_FONT_STYLE::Bold;
}

bool CKestoReportChildWnd::takeSelectionUpdate()
{
    return std::exchange(m_selectionUpdate, false);
}
