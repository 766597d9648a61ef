#include "app/patients/pages/patient_list_pdf.h"
#include "app/patients/registry/list_order.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/texts/interface_language.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace
{

constexpr int patientCount = 10'000;

/// 10,000 patients on disk, made once: their files, and the list of them.
const QString &patientRoot()
{
    static const QTemporaryDir folder;
    static const QString root = [] {
        CPUIDFinder registry(folder.path());
        for (int i = 0; i < patientCount; ++i) {
            CSLDataPatient patient(QString("PAT%1").arg(i + 1, 8, 10, QChar('0')), folder.path());
            patient.info.lastName = QString("Name%1").arg(i * 7919 % patientCount);
            patient.info.firstName = "Marie";
            patient.SetCurrentDevice(DeviceType::Auto2700, QString::number(27'000'000 + i * 13), false);
            patient.info.birthDate = CMyOleDateTime(10'000.0 + i);
            patient.Save(false);
            registry.AddIdentity(CPUIDIdentity::of(patient));
        }
        registry.Save();
        return folder.path();
    }();
    return root;
}

void listOfPatientsReady(benchmark::State &state)
{
    const QString &root = patientRoot();
    for (auto _ : state) {
        CPUIDFinder registry(root);
        if (registry.LoadAndMatchFolders() != 0 || registry.identities().size() != patientCount)
            state.SkipWithError("the list is not complete");
        std::vector<PatientCells> rows;
        for (const std::size_t i : findPatients(registry.identities(), {}))
            rows.push_back(patientCells(registry.identities()[i]));
        benchmark::DoNotOptimize(rows);
    }
}

void searchByName(benchmark::State &state)
{
    CPUIDFinder registry(patientRoot());
    registry.Load();
    for (auto _ : state)
        if (findPatients(registry.identities(), {{}, "name123"}).size() != 11)
            state.SkipWithError("wrong patients found");
}

void sortByAnotherColumn(benchmark::State &state)
{
    PatientColumn column = PatientColumn::LastName; // in turn, so that there is always something to do
    CPUIDFinder registry(patientRoot());
    for (auto _ : state) {
        column = column == PatientColumn::BirthDate ? PatientColumn::LastName : PatientColumn::BirthDate;
        if (!SortPatientRegistry(registry, column))
            state.SkipWithError("not sorted");
    }
}

void rebuildFromEveryPatientFile(benchmark::State &state)
{
    for (auto _ : state) {
        CPUIDFinder registry(patientRoot());
        if (registry.RebuildFromFolders() != 0)
            state.SkipWithError("not rebuilt");
    }
}

void printedList(benchmark::State &state)
{
    CPUIDFinder registry(patientRoot());
    registry.Load();
    const QTemporaryDir folder;
    const QString path = folder.filePath("list.pdf");
    for (auto _ : state)
        if (!PrintPatientList(registry, path, InterfaceLanguage::English))
            state.SkipWithError("not printed");
    state.counters["bytes"] = static_cast<double>(QFile(path).size());
}

BENCHMARK(printedList)->Unit(benchmark::kMillisecond);
BENCHMARK(listOfPatientsReady)->Unit(benchmark::kMillisecond);
BENCHMARK(searchByName)->Unit(benchmark::kMillisecond);
BENCHMARK(sortByAnotherColumn)->Unit(benchmark::kMillisecond);
BENCHMARK(rebuildFromEveryPatientFile)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond); // then it knows the files

} // namespace
