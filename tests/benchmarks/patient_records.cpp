#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_companion.h"
#include "common/foundation/patient/patient_record.h"
#include "tests/support/test_home.h"

#include <benchmark/benchmark.h>

namespace
{

constexpr int patientCount = 10'000;

QString identifier(int number)
{
    return "PAT" + QString::number(number).rightJustified(8, '0');
}

CSLDataPatient typicalPatient(const QString &root, int number)
{
    CSLDataPatient patient(identifier(number), root);
    patient.info.lastName = "Martin";
    patient.info.firstName = "Jeanne";
    patient.info.birthDate = CMyOleDateTime(1950, 2, 3, 0, 0, 0);
    patient.info.home = {"12 rue des Lilas", "", "69003", "Lyon", "", "France", "04 00 00 00 00", ""};
    patient.SetOxyNotes("notes$*$A conclusion of some length.\r\nWith two lines.$*$analyst");
    for (CSLDataPhysician &physician : patient.physicians)
        physician.Name = "Durand";
    for (int download = 0; download < 12; ++download) {
        CSLDataObservance summary;
        summary.label = patient.GetPUID() + "_202001022130.kv2";
        patient.AddDownload(summary);
    }
    return patient;
}

/// Written once for all benchmarks of a run.
const QString &patientRoot()
{
    static const TestHome home;
    static const QString root = [] {
        AnalyzeParameters().WriteToAppIni();
        for (int number = 0; number < patientCount; ++number)
            typicalPatient(home.path(), number).Save(true);
        return home.path();
    }();
    return root;
}

/// The measure for the next one: nobody loads patients faster than their bytes are read.
void readPatientFiles(benchmark::State &state)
{
    const QString &root = patientRoot();
    for (auto _ : state) {
        for (int number = 0; number < patientCount; ++number) {
            const QString file = root + '/' + identifier(number) + "_KV/" + identifier(number);
            benchmark::DoNotOptimize(readWholeFile(file + ".kv1"));
            benchmark::DoNotOptimize(readWholeFile(file + ".kv3"));
        }
    }
}
BENCHMARK(readPatientFiles)->Unit(benchmark::kMillisecond);

void loadPatients(benchmark::State &state)
{
    const QString &root = patientRoot();
    for (auto _ : state) {
        for (int number = 0; number < patientCount; ++number) {
            CSLDataPatient patient(identifier(number), root);
            if (patient.Load() != 0)
                state.SkipWithError("a patient did not load");
        }
    }
}
BENCHMARK(loadPatients)->Unit(benchmark::kMillisecond);

void savePatient(benchmark::State &state)
{
    CSLDataPatient patient = typicalPatient(patientRoot(), 0);
    for (auto _ : state)
        if (patient.Save(true) != 0)
            state.SkipWithError("the patient was not saved");
}
BENCHMARK(savePatient)->Unit(benchmark::kMicrosecond);

} // namespace
