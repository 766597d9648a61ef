#include "app/shell/device_plugins.h"

#include "common/controls/dialogs/box_owner.h"
#include "common/controls/dialogs/message_boxes.h"
#include "common/foundation/files/app_folders.h"
#include "common/foundation/texts/notifier.h"

#include <QLibrary>

#include <algorithm>
#include <iterator>
#include <stdexcept>

namespace
{

struct Served {
    DeviceType type;
    const char *library;
};

const Served servedDevices[] = {
    {DeviceType::Auto2700, "Kesto_auto"},
    {DeviceType::Auto2730, "Kesto_auto"},
    {DeviceType::Bilevel2710, "Kesto_auto"},
    {DeviceType::Bilevel2720, "Kesto_auto"},
};

/// The very file that the program is linked with; another copy would bring classes of its own. It is never
/// unloaded.
QFunctionPointer findBesideProgram(const QString &library, const char *function)
{
    QLibrary file(AppFolders::besideProgram("lib" + library + ".so"));
    if (!file.load())
        throw std::runtime_error(file.errorString().toStdString());
    return file.resolve(function);
}

const char *entryOf(DevicePlugins::View view)
{
    switch (view) {
    case DevicePlugins::View::Device:
        return "InitDll";
    case DevicePlugins::View::Analysis:
        return "InitDllAnalysis";
    case DevicePlugins::View::Settings:
        return "InitDllSettings";
    }
    return "";
}

} // namespace

DevicePlugins::DevicePlugins(Find find) : m_find(find ? std::move(find) : findBesideProgram) {}

void DevicePlugins::tellNotManaged()
{
    CDlgConfirmation(boxOwner())
        .ShowConfirmationDlg(Txt::DeviceNotManagedByThisSoftwareVersion, Txt{}, "device-unknown", false);
}

CreateView DevicePlugins::load(DeviceType type, View view, quint16 language) const
{
    const auto *served = std::ranges::find(servedDevices, type, &Served::type);
    if (served == std::end(servedDevices)) {
        tellNotManaged();
        return nullptr;
    }
    QFunctionPointer entry = nullptr;
    try {
        if (const QFunctionPointer setLanguage = m_find(served->library, "SetDLLLanguage"))
            reinterpret_cast<void (*)(unsigned)>(setLanguage)(language);
        entry = m_find(served->library, entryOf(view));
    } catch (const std::runtime_error &error) {
        qWarning("%s", error.what());
        tellNotManaged();
        return nullptr;
    }
    CreateView create = nullptr;
    if (entry)
        reinterpret_cast<int (*)(CreateView *)>(entry)(&create);
    if (!create)
        Notifier::current().tell(text(Txt::FunctionNotFoundInDLL));
    return create;
}
