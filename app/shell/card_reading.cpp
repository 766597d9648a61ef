#include "app/shell/card_reading.h"

#include "app/shell/dump_finder.h"
#include "common/controls/dialogs/message_boxes.h"
#include "common/foundation/storage/file_tools.h"
#include "gearbase/data/card/card_import.h"

#include <QFileInfo>

namespace
{

/// Empty when the dump has none.
QString backupOf(const QString &dump)
{
    const QFileInfo file(dump);
    if (file.suffix().compare("RAM", Qt::CaseInsensitive) != 0)
        return {};
    return findFileNoCase(file.path(), file.completeBaseName() + ".BKP");
}

} // namespace

CardChoice::Outcome CardChoice::ask(const QString &patientRoot, QWidget *window)
{
    CDlgOxyFileSelect selection(std::make_unique<COxyFileSelectGridSourceEngine>(patientRoot), window);
    selection.exec();
    QString path = selection.GetPathName();
    if (selection.choice() == CDlgOxyFileSelect::Choice::None || path.isEmpty())
        return Outcome::Cancelled;
    m_reading = selection.choice() == CDlgOxyFileSelect::Choice::ComplianceAndCurves
                    ? CardReading::ComplianceAndCurves
                    : CardReading::ComplianceOnly;

    SDFileMgr &card = SDFileMgr::GetSDFileMgr();
    while (!card.LoadRamFile(path)) {
        path = backupOf(path);
        CMultiMsgListDlg problems(text(Txt::ErrorsAndWarnings), window);
        problems.AddErrorTab(card.GetErrors());
        if (!path.isEmpty())
            problems.AddMessage(text(Txt::TheLastComplianceDataCanNotBe), true);
        problems.DoModal();
        if (path.isEmpty())
            return Outcome::Unreadable;
    }
    m_isBackup = card.isBackupRead();
    m_device = DeviceTypeHWtoSW(card.GetDevice());
    return Outcome::Ready;
}
