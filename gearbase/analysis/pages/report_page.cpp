#include "gearbase/analysis/pages/report_page.h"

#include "common/foundation/files/profile_file.h"

#include <utility>

namespace
{

bool isJapanese()
{
    constexpr int japanese = 1041;
    return appProfile().number("UI", "Lang") == japanese;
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
