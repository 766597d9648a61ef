#include "gearbase/data/card/card_folder.h"

#include "common/foundation/files/profile_file.h"
#include "common/foundation/storage/file_tools.h"

#include <QFileInfo>

namespace
{

const QString section = QStringLiteral("Dovozeraro"), sourceKey = QStringLiteral("SDSourceDir");

QString removableMedia()
{
    const QString user = qEnvironmentVariable("USER");
    for (const QString &folder : {"/run/media/" + user, "/media/" + user})
        if (QFileInfo(folder).isDir())
            return folder;
    return "/media";
}

} // namespace

QString cardSource()
{
    QString card;
    return CToolsFiles::SearchingCorvaneMediaPath(card) ? card : appProfile().text(section, sourceKey, "???");
}

void storeCardSource(const QString &folder)
{
    appProfile().setText(section, sourceKey, folder);
}

QString whereCardsAre()
{
    const QString folder = cardSource();
    return QFileInfo(folder).isDir() ? folder : removableMedia();
}

QString whereCardsAreWritten()
{
    QString folder;
    return CToolsFiles::SearchingCorvaneMediaPath(folder) ? folder : removableMedia();
}
