#include "common/pdf_report/reports/report_models.h"

#include "common/foundation/files/profile_file.h"
#include "common/foundation/storage/file_tools.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/texts/text_comparison.h"

#include <QRegularExpression>

#include <algorithm>

namespace
{

using enum PRINT_ITEM_TYPE;

struct ItemKind {
    PRINT_ITEM_TYPE type;
    const char *key;
    Txt caption;
};

/// In the order of the standard model.
constexpr ItemKind itemKinds[] = {{PatientInformation, "Info", Txt::PatientInformation},
                                  {Notes, "Notes", Txt::Notes},
                                  {NightCalendar, "Calendar", Txt::NightCalendar},
                                  {Statistics, "Synthesis", Txt::StatisticalReport},
                                  {Usage, "Pressure", Txt::UsageReportItem},
                                  {Evolution, "PressureG", Txt::TreatmentEvolutionProfile},
                                  {WaveFormReport, "Waveforms", Txt::WaveFormReport},
                                  {Waveforms, "WaveformsG", Txt::Waveforms},
                                  {Flow, "FlowHR", Txt::FlowWave},
                                  {SettingsList, "Settings", Txt::SettingsList},
                                  {GlobalInformation, "Global", Txt::GlobalInformation}};
const QString families[] = {"Auto_", "Std_", "Bil_"};
const QString listName = QStringLiteral("ListModel"), currentKey = QStringLiteral("currentModele"),
              orderKey = QStringLiteral("Order"), standardKey = QStringLiteral("Synthesis");

const ItemKind &kindOf(PRINT_ITEM_TYPE type)
{
    const auto *kind = std::ranges::find(itemKinds, type, &ItemKind::type);
    if (kind == std::end(itemKinds))
        throw std::invalid_argument("report models have no such item");
    return *kind;
}

const ItemKind *kindNamed(const QString &key)
{
    const auto *kind = std::ranges::find_if(
        itemKinds, [&](const ItemKind &k) { return isSameIgnoringCase(key.trimmed(), k.key); });
    return kind == std::end(itemKinds) ? nullptr : kind;
}

// The standard model is shown in the language of the interface, and stored under one name in all of them.

QString shownName(const QString &stored)
{
    return isSameIgnoringCase(stored, standardKey) ? text(Txt::Synthesis) : stored;
}

QString storedName(const QString &shown)
{
    return isSameIgnoringCase(shown, text(Txt::Synthesis)) ? standardKey : shown;
}

QString nameKey(qsizetype index)
{
    return "param" + QString::number(index);
}

/// As they are stored.
QStringList listedNames(const ProfileFile &file, const QString &family)
{
    QStringList names;
    for (QString name; !(name = file.text(family + listName, nameKey(names.size()))).isEmpty();)
        names << name;
    return names;
}

QStringList storedOrder(const ProfileFile &file, const QString &section)
{
    return file.text(section, orderKey).split(';', Qt::SkipEmptyParts);
}

/// The first mention of an item counts, and those that the order lacks follow.
ReportModel readModel(const ProfileFile &file, const QString &family, const QString &name)
{
    QStringList order = storedOrder(file, family + name);
    for (const ItemKind &kind : itemKinds)
        order << kind.key;
    ReportModel model{shownName(name), {}};
    for (const QString &key : order) {
        const ItemKind *kind = kindNamed(key);
        if (kind && std::ranges::count(model.items, kind->type, &ReportModel::Item::type) == 0)
            model.items.push_back({kind->type, file.number(family + name, kind->key) != 0});
    }
    return model;
}

bool holdsModel(const ProfileFile &file, const QString &section)
{
    const auto isThere = [&](const ItemKind &kind) { return file.contains(section, kind.key); };
    const auto isSwitch = [&](const ItemKind &kind) {
        const QString value = file.text(section, kind.key, "0");
        return value == "0" || value == "1";
    };
    return std::ranges::any_of(itemKinds, isThere) && std::ranges::all_of(itemKinds, isSwitch) &&
           std::ranges::all_of(storedOrder(file, section), kindNamed);
}

std::vector<std::pair<QString, QString>> keysOf(const ReportModel &model)
{
    std::vector<std::pair<QString, QString>> keys;
    QStringList order;
    for (const auto &[type, isPrinted] : model.items) {
        order << kindOf(type).key;
        keys.emplace_back(order.back(), isPrinted ? "1" : "0");
    }
    keys.emplace_back(orderKey, order.join(';'));
    return keys;
}

void writeModel(const QString &family, const ReportModel &model)
{
    ProfileFile &profile = appProfile();
    const QString name = storedName(model.name);
    for (const auto &[key, value] : keysOf(model))
        profile.setText(family + name, key, value);
    const QStringList names = listedNames(profile, family);
    if (!names.contains(name, Qt::CaseInsensitive))
        profile.setText(family + listName, nameKey(names.size()), name);
}

void writeCurrentName(const QString &family, const QString &name)
{
    appProfile().setText(family + listName, currentKey, storedName(name));
}

/// All changes reach the profile, or none.
template <typename Change>
bool changeProfile(Change change)
{
    ProfileFile::Changes changes(appProfile());
    change();
    if (changes.save())
        return true;
    appProfile().reload();
    Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, appProfile().path()));
    return false;
}

} // namespace

ReportModel ReportModel::standard()
{
    ReportModel model{text(Txt::Synthesis), {}};
    for (const ItemKind &kind : itemKinds)
        model.items.push_back(
            {kind.type, kind.type == PatientInformation || kind.type == Notes || kind.type == Statistics});
    return model;
}

Txt ReportModel::caption(PRINT_ITEM_TYPE type)
{
    return kindOf(type).caption;
}

bool ReportModel::isValidName(const QString &name)
{
    static const QRegularExpression forbidden(R"([\[\]=\p{Cc}\p{Zl}\p{Zp}])");
    return !name.isEmpty() && name == name.trimmed() && !isSameIgnoringCase(name, listName) &&
           !name.contains(forbidden);
}

std::vector<ReportModel> CReportTemplateManager::models(const QString &family) const
{
    std::vector<ReportModel> found;
    for (const QString &name : listedNames(appProfile(), family))
        if (ReportModel::isValidName(name))
            found.push_back(readModel(appProfile(), family, name));
    return found;
}

ReportModel CReportTemplateManager::currentModel(const QString &family)
{
    const ReportModel standard = ReportModel::standard();
    const std::vector<ReportModel> stored = models(family);
    for (const QString &name : {shownName(appProfile().text(family + listName, currentKey)), standard.name})
        for (const ReportModel &model : stored)
            if (isSameIgnoringCase(model.name, name))
                return model;
    saveModel(family, standard);
    return standard;
}

bool CReportTemplateManager::setCurrentModel(const QString &family, const QString &name)
{
    return changeProfile([&] { writeCurrentName(family, name); });
}

bool CReportTemplateManager::saveModel(const QString &family, const ReportModel &model)
{
    if (!ReportModel::isValidName(model.name)) {
        Notifier::current().tell(text(Txt::ReportModelNameRefused));
        return false;
    }
    return changeProfile([&] {
        writeCurrentName(family, model.name);
        writeModel(family, model);
    });
}

int CReportTemplateManager::readLocalReport() const
{
    std::size_t count = 0;
    for (const QString &family : families)
        count += models(family).size();
    return static_cast<int>(count);
}

bool CReportTemplateManager::ExportReportModelinFile(const QString &path) const
{
    QString content;
    for (const QString &family : families) {
        const std::vector<ReportModel> stored = models(family);
        if (stored.empty())
            continue;
        content += '[' + family + listName + "]\n";
        content += currentKey + '=' + appProfile().text(family + listName, currentKey).simplified() + '\n';
        for (qsizetype i = 0; i < std::ssize(stored); ++i)
            content += nameKey(i) + '=' + storedName(stored[i].name) + '\n';
        for (const ReportModel &model : stored) {
            content += '[' + family + storedName(model.name) + "]\n";
            for (const auto &[key, value] : keysOf(model))
                content += key + '=' + value + '\n';
        }
    }
    return CToolsFiles::saveByteArray(path, content.toUtf8());
}

bool CReportTemplateManager::ImportReportModelfromFile(const QString &path)
{
    // A profile that cannot be read would pass for an empty one.
    if (QByteArray bytes; !CToolsFiles::readByteArray(path, bytes))
        return false;
    const ProfileFile file(path);
    std::vector<std::pair<QString, ReportModel>> found;
    for (const QString &section : file.sections()) {
        for (const QString &family : families) {
            const QString name = section.mid(family.size());
            if (section.startsWith(family, Qt::CaseInsensitive) && ReportModel::isValidName(name) &&
                holdsModel(file, section))
                found.emplace_back(family, readModel(file, family, name));
        }
    }
    if (found.empty()) {
        Notifier::current().tell(formatText(Txt::FileHoldsNoReportModel, path));
        return false;
    }
    return changeProfile([&] {
        for (const auto &[family, model] : found) {
            if (appProfile().text(family + listName, currentKey).isEmpty())
                writeCurrentName(family, model.name);
            writeModel(family, model);
        }
    });
}
