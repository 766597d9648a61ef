#include "common/foundation/files/profile_settings.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/profile_file.h"

#include <QFileInfo>

#include <array>

namespace
{

const QString connectionSection = QStringLiteral("CONNECTION");
const QString providerSection = QStringLiteral("Provider");
const QString periodSection = QStringLiteral("AnalysisPeriod");
const QString periodEndKey = QStringLiteral("EndDate");
const QString fastestUsb = QStringLiteral("921600");

constexpr int longestTimeout = 30;

} // namespace

CIniMgr::CIniMgr()
{
    const ProfileFile &profile = appProfile();
    const auto entry = [&](const char *key, const QString &absent = {}) {
        return profile.text(connectionSection, key, absent);
    };
    m_connection = {entry("Type", "USB").toUpper(),
                    entry("USBSpeed", fastestUsb),
                    entry("RS232Port"),
                    entry("RS232Speed", "9600"),
                    entry("EXTPort"),
                    entry("EXTSpeed", "115200")};
    m_favourites = entry("BTFavDevices");
    m_timeoutInSeconds = profile.number(connectionSection, "TimeoutInSec");
    if (m_timeoutInSeconds < 0 || m_timeoutInSeconds > longestTimeout)
        m_timeoutInSeconds = 0;

    const QString &type = m_connection.type;
    if (type != "USB" && type != "BT" && type != "EXT" && type != "RS232") {
        m_connection.type = "USB";
        m_connection.usbSpeed = fastestUsb;
    }
    if (getPeriodSelectionDate() == PERIOD_END_DATE_SELECTION::Unset)
        savePeriodSelectionDate(PERIOD_END_DATE_SELECTION::LastSessionDate);
}

CIniMgr::Link CIniMgr::GetLink() const
{
    Link link;
    link.type = m_connection.type;
    link.timeoutInSeconds = m_timeoutInSeconds;
    if (link.type == "USB") {
        link.speed = m_connection.usbSpeed.toUInt();
    } else if (link.type == "BT") {
        link.favourites = m_favourites;
    } else if (link.type == "EXT") {
        link.speed = m_connection.extSpeed.toUInt();
        link.port = portName(m_connection.extPort);
    } else if (link.type == "RS232") {
        link.speed = m_connection.rs232Speed.toUInt();
        link.port = portName(m_connection.rs232Port);
    }
    return link;
}

bool CIniMgr::StoreConnectionSection(const Connection &connection)
{
    m_connection = connection;
    return Store();
}

bool CIniMgr::StoreBTFavDevices(const QString &favourites)
{
    m_favourites = favourites;
    return Store();
}

bool CIniMgr::Store() const
{
    ProfileFile &profile = appProfile();
    ProfileFile::Changes changes(profile);
    profile.setText(connectionSection, "Type", m_connection.type);
    profile.setText(connectionSection, "USBSpeed", m_connection.usbSpeed);
    profile.setText(connectionSection, "RS232Port", m_connection.rs232Port);
    profile.setText(connectionSection, "RS232Speed", m_connection.rs232Speed);
    profile.setText(connectionSection, "EXTPort", m_connection.extPort);
    profile.setText(connectionSection, "EXTSpeed", m_connection.extSpeed);
    profile.setText(connectionSection, "BTFavDevices", m_favourites);
    return changes.save();
}

QString CIniMgr::getChannelDetName(int index)
{
    static constexpr std::array names{"FLO", "APN", "RFL", "HYP", "RES", "CYC", "RUN"};
    return names.at(static_cast<std::size_t>(index));
}

CIniMgr::Provider CIniMgr::getProviderData()
{
    const ProfileFile &profile = appProfile();
    const QString stored = profile.text(providerSection, "LogoFile");
    const QString own = AppFolders::inHome(QFileInfo(stored).fileName()); // the data folder may be a copy
    return {QFileInfo(own).isFile() ? own : stored, profile.text(providerSection, "Name"),
            profile.text(providerSection, "TechName"), profile.text(providerSection, "FreeText")};
}

bool CIniMgr::saveProviderData(const Provider &provider)
{
    ProfileFile &profile = appProfile();
    ProfileFile::Changes changes(profile);
    profile.setText(providerSection, "LogoFile", provider.logoFile);
    profile.setText(providerSection, "Name", provider.name);
    profile.setText(providerSection, "TechName", provider.techName);
    profile.setText(providerSection, "FreeText", provider.freeText);
    return changes.save();
}

bool CIniMgr::AnalysisPeriodEndIsDLDDate()
{
    return getPeriodSelectionDate() == PERIOD_END_DATE_SELECTION::DownloadDate;
}

bool CIniMgr::AnalysisPeriodEndIsLastSessionDate()
{
    return getPeriodSelectionDate() == PERIOD_END_DATE_SELECTION::LastSessionDate;
}

PERIOD_END_DATE_SELECTION CIniMgr::getPeriodSelectionDate()
{
    return static_cast<PERIOD_END_DATE_SELECTION>(appProfile().number(periodSection, periodEndKey));
}

bool CIniMgr::savePeriodSelectionDate(PERIOD_END_DATE_SELECTION selection)
{
    return appProfile().setNumber(periodSection, periodEndKey, static_cast<int>(selection));
}

QString portName(const QString &stored)
{
    const QString name = stored.trimmed();
    if (name.compare("NOCOM", Qt::CaseInsensitive) == 0)
        return {};
    if (!name.startsWith("COM", Qt::CaseInsensitive))
        return name;
    const int number = name.mid(3).toInt();
    return number >= 1 && number <= 254 ? "ttyS" + QString::number(number - 1) : QString();
}

bool usesMetricUnits()
{
    return appProfile().text("UI", "Units") != "US";
}

bool storeMetricUnits(bool metric)
{
    return appProfile().setText("UI", "Units", metric ? "ST" : "US");
}
