#include "app/patients/pages/deleted_page.h"

#include "app/patients/app_shell.h"
#include "app/patients/progress_box.h"
#include "app/patients/registry/list_order.h"
#include "app/patients/registry/patient_folder.h"
#include "app/patients/registry/patient_renaming.h"
#include "common/controls/lists/paged_list.h"
#include "common/controls/style/look.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/texts/notifier.h"
#include "common/foundation/texts/text_comparison.h"

#include <QVBoxLayout>

namespace
{
constexpr int linesPerPage = 20;
}

DeletedPage::DeletedPage(AppShell &shell, PatientMgrView &, QWidget *parent) : PatientPage(parent)
{
    shell.showIdentityBand(false, false);
    const std::vector<CSmartList2ColumnAttrib> columns{{text(Txt::LastName), 200},
                                                       {text(Txt::FirstName), 140},
                                                       {text(Txt::DateOfBirth), 120},
                                                       {text(Txt::PatientID), 140}};
    m_list = new CSmartList2Ctrl(columns, linesPerPage, text(Txt::Patients));
    m_list->setObjectName("deletedPatients");
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(look::margin, 3 * look::margin, look::margin, look::margin);
    layout->addWidget(m_list, 0, Qt::AlignHCenter);
    layout->addStretch(1);
    setFocusProxy(m_list);
    fill(shell.patientRoot());
}

void DeletedPage::fill(const QString &root)
{
    ProgressBox box(this);
    const Progress progress = box.progress();
    const auto entries = putNamesRight(root).value_or(std::vector<FolderEntry>());
    for (std::size_t i = 0; i < entries.size() && progress(i, entries.size()); ++i) {
        const QString &name = entries[i].name;
        if (!entries[i].isFolder || !name.startsWith(g_DeletedPatientPrefix))
            continue;
        if (!patientIn(root, name))
            finishDeletion(root, name, progress);
        const QString id = g_DeletedPatientPrefix + CPUIDFinder::GetPatientIdFromFolder(root, name);
        CSLDataPatient patient(id, root);
        if (patient.Load(true) != 0)
            continue;
        const CMyOleDateTime &birthDate = patient.info.birthDate;
        CSmartList2Row row(static_cast<unsigned>(m_list->rows().size()), id);
        row.AddCell({patient.info.lastName, nameOrder(patient.info.lastName, patient.info.firstName)});
        row.AddCell({patient.info.firstName, nameOrder(patient.info.firstName)});
        row.AddCell({birthDate.isSet() ? birthDate.Format(text(Txt::DatePattern)) : QString(), birthDate});
        row.AddCell(id);
        m_list->AddRow(std::move(row));
    }
    m_list->InitPage();
    if (progress.stop.stop_requested())
        Notifier::current().tell(text(Txt::ListIsIncomplete)); // once the box has gone
}
