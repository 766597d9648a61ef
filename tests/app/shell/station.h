#pragma once

#include "app/patients/filing/download_filing.h"
#include "app/shell/application.h"
#include "app/shell/main_window.h"
#include "common/controls/lists/paged_list.h"
#include "tests/app/patients/downloads.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"

#include <QAbstractButton>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <gtest/gtest.h>

using Deed = std::function<void()>;

/// Files with the patient who is named, after something has happened while the question was open.
class Choosing : public FilingQuestions
{
public:
    Choosing(QString puid, Deed meanwhile) : m_puid(std::move(puid)), m_meanwhile(std::move(meanwhile)) {}

    bool belongsToHolder(const CPUIDIdentity &, bool) override { return m_puid.isEmpty(); }
    Answer choosePatient(const std::vector<CPUIDIdentity> &) override
    {
        m_meanwhile();
        return {m_puid.isEmpty() ? Choice::Cancel : Choice::ExistingPatient, std::exchange(m_puid, {})};
    }
    bool enterNewPatient(NewPatient &) override { return false; }
    bool addsRecordings(const QString &) override { return false; }
    void tell(const QString &, const QString &, const QString &) override {}
    void showPatient(const CPUIDIdentity &, std::shared_ptr<CSLDataPatient>) override {}

private:
    QString m_puid;
    Deed m_meanwhile;
};

/// One program with its real pages, showing the list.
class Station
{
public:
    explicit Station(const QString &root)
    {
        m_program.setPatientRoot(root);
        m_window.showAsBefore();
        QCoreApplication::processEvents();
        show(Page::PatientList);
    }

    void show(Page page) { m_window.showPatientManager(page); }
    void select(const QString &puid) { m_window.document().LoadPatient(puid); }
    void type(const char *field, const QString &typed)
    {
        auto *edit = m_window.findChild<QLineEdit *>(field);
        ASSERT_TRUE(edit) << field;
        edit->selectAll();
        QTest::keyClicks(edit, typed);
    }
    void pressSave() { QTest::mouseClick(m_window.findChild<QWidget *>("save"), Qt::LeftButton); }
    void edit(
        const QString &puid, const char *field, const QString &typed, const Deed &meanwhile = [] {})
    {
        select(puid);
        editSelected(field, typed, meanwhile);
    }
    void editSelected(
        const char *field, const QString &typed, const Deed &meanwhile = [] {})
    {
        show(Page::EditPatient);
        type(field, typed);
        meanwhile();
        pressInNextBox("ok");
        pressSave();
    }
    void remove(const Deed &meanwhile = [] {})
    {
        onNextBox([&](QDialog &box) {
            meanwhile();
            box.findChild<QAbstractButton *>("ok")->click();
        });
        m_window.findChild<QAbstractButton *>("deletePatient")->click();
    }
    /// False when no notes have opened.
    bool note(
        const QString &typed, const Deed &meanwhile = [] {})
    {
        QTimer untilOpen;
        QObject::connect(&untilOpen, &QTimer::timeout, [&] {
            auto *box = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            if (!box)
                return;
            untilOpen.stop();
            box->findChild<QPlainTextEdit *>("free")->appendPlainText(typed);
            meanwhile();
            box->accept();
        });
        untilOpen.start(0);
        m_window.editNotes();
        return !untilOpen.isActive();
    }
    /// Without an identifier: with the holder of the device.
    FilingResult file(
        const QByteArray &device, const QString &puid, const Deed &meanwhile = [] {})
    {
        Choosing questions(puid, meanwhile);
        return file(readDevice(usedDevice(2, device)), questions);
    }
    FilingResult file(std::shared_ptr<CKestoBaseData> download, FilingQuestions &questions)
    {
        return ImportDownload(m_window.document(), std::move(download), questions);
    }
    /// On the export page, which says when all has been copied.
    void exportFirstPatient()
    {
        QTimer closeBoxes;
        QObject::connect(&closeBoxes, &QTimer::timeout, [] {
            if (auto *box = qobject_cast<QDialog *>(QApplication::activeModalWidget()))
                if (auto *ok = box->findChild<QAbstractButton *>("ok"))
                    ok->click();
        });
        closeBoxes.start(5);
        auto *patients = m_window.findChild<CSmartList2Ctrl *>("leftPatients");
        patients->SetSelectedRow(patients->rows().front().GetRowID());
        m_window.findChild<QAbstractButton *>("copySelection")->click();
    }
    QString listed() const
    {
        QStringList names;
        for (const CSmartList2Row &row : m_window.findChild<CSmartList2Ctrl *>("patients")->rows())
            names += row.GetCell(0)->GetCellStr();
        return names.join(' ');
    }

    QString marked() const { return m_window.findChild<CSmartList2Ctrl *>("patients")->GetSelectedRowID(); }

private:
    CKVOMainApp m_program;
    CMainFrame m_window{m_program};
};
