#include "tests/support/gallery/gallery.h"

namespace gallery
{

namespace
{

QStringList suppliedTexts;

template <typename Entry>
std::vector<Entry> joined(std::initializer_list<std::vector<Entry>> parts)
{
    std::vector<Entry> all;
    for (const auto &part : parts)
        all.insert(all.end(), part.begin(), part.end());
    return all;
}

} // namespace

QString sample(const QString &text)
{
    suppliedTexts.append(text);
    return text;
}

const QStringList &samples()
{
    return suppliedTexts;
}

std::vector<Page> pages()
{
    return joined({controlPages(), listPages(), sessionPages(), signalPages(), printingPages(),
                   settingsForms(), maintenancePages(), graphPages(), waveformPages(), recordingPages(),
                   chartPages(), nightPages(), reportPages()});
}

std::vector<Box> boxes()
{
    return joined({messageBoxes(), commonDialogs(), realCurveDialogs(), serviceDialogs(), printingDialogs(),
                   waveformDialogs(), recordingDialogs(), settingsDialogs(), maintenanceDialogs(),
                   deviceDialogs(), analysisDialogs()});
}

} // namespace gallery
