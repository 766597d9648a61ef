#include "app/patients/forms/birth_date.h"
#include "app/patients/forms/contact_editor.h"
#include "app/patients/registry/patient_saving.h"
#include "app/patients/registry/practitioner_files.h"
#include "common/controls/screen_reader/names.h"
#include "common/foundation/files/profile_settings.h"
#include "common/foundation/values/clock.h"
#include "tests/app/patients/registry/remembered_status.h"
#include "tests/app/patients/shown_pages.h"
#include "tests/support/full_disk.h"
#include "tests/support/keys_and_clicks.h"

#include <QAccessible>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <gtest/gtest.h>

namespace
{

class PatientEditing : public ShownPages
{
protected:
    PatientEditing()
    {
        CSLDataPatient patient("PAT00000001", root);
        patient.info.lastName = "Durand";
        patient.info.freeNotes = "Sleeps well.";
        patient.Save(true);
    }

    void edit()
    {
        view.selectPatient("PAT00000001");
        view.editPatient();
    }
    void type(const QString &name, const QString &typed)
    {
        auto *field = view.findChild<QLineEdit *>(name);
        ASSERT_TRUE(field) << name.toStdString();
        field->selectAll();
        QTest::keyClick(field, Qt::Key_Delete);
        QTest::keyClicks(field, typed);
    }
    QString typed(const QString &name) { return view.findChild<QLineEdit *>(name)->text(); }
    /// Answers one box after the other; the texts of their first lines come back.
    QStringList save(const QStringList &answers = {})
    {
        QStringList questions;
        std::function<void(int)> answer = [&](int i) {
            if (i == answers.size())
                return;
            onNextBox([&, i](QDialog &box) {
                questions += box.findChild<QLabel *>("first")->text();
                answer(i + 1);
                QMetaObject::invokeMethod(box.findChild<QWidget *>(answers[i]), "click",
                                          Qt::QueuedConnection);
            });
        };
        answer(0);
        QTest::mouseClick(view.findChild<QWidget *>("save"), Qt::LeftButton);
        EXPECT_EQ(questions.size(), answers.size());
        return questions;
    }
    std::optional<CSLDataPatient> stored(const QString &puid)
    {
        CSLDataPatient patient(puid, root);
        return patient.Load(true) == 0 ? std::optional(patient) : std::nullopt;
    }
    QString registered()
    {
        CPUIDFinder registry(root);
        registry.Load();
        return puidsOf(registry.identities());
    }
    Page page() { return shell.pages().current; }
};

} // namespace

TEST_F(PatientEditing, FilesANewPatient)
{
    QImage photo(40, 20, QImage::Format_RGB32);
    photo.fill(Qt::blue);
    ASSERT_TRUE(photo.save(home.file("Face.JPEG")) && photo.save(home.file("Face.png")));

    view.showPage(Page::NewPatient);
    EXPECT_EQ(typed("puid"), "PAT00000002");
    type("lastName", "Moreau");
    type("birthDate", "17.5.1960");
    type("height", "178");
    const QString insuranceNumber = "1 85 05 78 006 084 36", phone = "+49 (0)30 1234 5678-90";
    type("insuranceNumber", insuranceNumber + ' ');
    type("home.phone", phone);
    for (const QString of : {"home", "other", "practitioner1", "insurance"}) {
        type(of + ".postcode", "SW1A 1AA");
        EXPECT_EQ(typed(of + ".postcode"), "SW1A 1AA") << of.toStdString();
    }
    view.findChild<QComboBox *>("sex")->setCurrentIndex(2);
    type("practitioner1.name", "Leroy");
    for (const char *picture : {"Face.JPEG", "Face.png"}) {
        onNextBox([&](QDialog &box) {
            box.findChild<QLineEdit *>("fileNameEdit")->setText(home.file(picture));
            box.accept();
        });
        QTest::mouseClick(view.findChild<QWidget *>("photo"), Qt::LeftButton);
    }
    EXPECT_EQ(told->messages(), std::vector{formatText(Txt::PhotoOfOtherKind, home.file("Face.png"))});
    save();

    EXPECT_EQ(page(), Page::PatientList);
    EXPECT_EQ(shell.document().patientId(), "PAT00000002");
    EXPECT_EQ(shell.identity.lastName, "Moreau");
    const auto patient = stored("PAT00000002");
    ASSERT_TRUE(patient);
    EXPECT_EQ(patient->info.birthDate, someBirthDate);
    EXPECT_EQ(patient->info.height, 178);
    EXPECT_EQ(patient->info.sex, Sex::Female);
    EXPECT_EQ(patient->info.insuranceNumber, insuranceNumber);
    EXPECT_EQ(patient->info.home.phone, phone);
    EXPECT_TRUE(patient->GetPatientPhotoFileName().endsWith("/PAT00000002.jpg"));
    EXPECT_EQ(registered(), "PAT00000001 PAT00000002");
    ASSERT_EQ(PractitionerFiles::listPhysicians().size(), 1u);
    EXPECT_EQ(patient->physicians[0].id, PractitionerFiles::listPhysicians()[0].id);
}

TEST_F(PatientEditing, RefusesWhatCannotBeFiled)
{
    view.showPage(Page::NewPatient);
    const struct {
        QString puid, birthDate;
        Txt message;
    } cases[] = {{" ", "", Txt::PUIDFieldCannotBeEmpty},
                 {QString(221, 'x'), "", Txt::PUIDIsTooLong},
                 {"AB/12", "", Txt::PUIDCannotContainAnyOfTheFollowing},
                 {" pat00000001 ", "", Txt::NumberAlreadyExists},
                 {"P9", "31.2.1960", Txt::DateOfBirth}};
    for (const auto &[puid, birthDate, message] : cases) {
        type("puid", puid);
        type("birthDate", birthDate);
        EXPECT_EQ(save({"ok"}), QStringList(text(message)));
        EXPECT_EQ(page(), Page::NewPatient);
    }
    type("birthDate", "");
    type("lastName", QString(31, 'x'));
    EXPECT_EQ(save({"ok"}), QStringList(formatText(Txt::TextTooLong, 30)));
    EXPECT_EQ(typed("lastName").size(), 31);
    type("lastName", " ");
    EXPECT_EQ(save({"cancel"}), QStringList(text(Txt::CautionPatientNameNotEntered)));
    EXPECT_EQ(registered(), "PAT00000001");
    save({"ok"});
    EXPECT_EQ(stored("P9")->info.lastName, "P9");
}

TEST_F(PatientEditing, KeepsMeasuresInWholeUnitsAndRefusesWhatNobodyHas)
{
    const struct {
        bool isMetric;
        const char *height, *weight;
        int centimetres, kilograms;
        std::optional<Txt> refused = {};
    } cases[] = {{true, "172,5", "81.5", 173, 82},
                 {true, " 180 ", "650", 180, 650},
                 {true, "1.8", "82", 180, 82, Txt::Height},
                 {true, "281", "82", 180, 82, Txt::Height},
                 {true, "180", "0,4", 180, 82, Txt::Weight},
                 {true, "", "", 0, 0},
                 {false, "70,9", "180,5", 180, 82},
                 {false, "5'11", "180", 180, 82, Txt::Height},
                 {false, "70.9", "1435", 180, 82, Txt::Weight}};
    for (const auto &[isMetric, height, weight, centimetres, kilograms, refused] : cases) {
        SCOPED_TRACE(std::string(height) + ", " + weight);
        storeMetricUnits(isMetric);
        edit();
        type("height", height);
        type("weight", weight);
        if (refused) {
            EXPECT_EQ(save({"ok"}), QStringList(text(*refused)));
            type("height", isMetric ? "180" : "70.9");
            type("weight", isMetric ? "82" : "180.8");
        }
        save({"ok"});
        EXPECT_EQ(page(), Page::PatientList);
        EXPECT_EQ(stored("PAT00000001")->info.height, centimetres);
        EXPECT_EQ(stored("PAT00000001")->info.weight, kilograms);
    }
}

TEST_F(PatientEditing, ProposesTheNextNumberWhenAnotherComputerHasUsedTheFirst)
{
    const auto enterElsewhere = [&](const char *puid) {
        CSLDataPatient another(puid, root);
        ASSERT_TRUE(saveNewPatient(another).isSaved);
    };
    view.showPage(Page::NewPatient);
    type("lastName", "Moreau");
    enterElsewhere("PAT00000002");
    EXPECT_EQ(save({"ok"}), QStringList(text(Txt::NumberAlreadyExists)));
    EXPECT_EQ(typed("puid"), "PAT00000003");
    makeFile(root + "/PAT00000003_KV/PAT00000003.kv1",
             "being copied, and not yet in the listing of the disk");
    {
        const RememberedListing listing("PAT00000003_KV");
        save();
        EXPECT_EQ(told->messages(), std::vector{text(Txt::NumberAlreadyExists)});
        EXPECT_EQ(typed("puid"), "PAT00000004");
    }
    type("puid", "M7");
    enterElsewhere("M7");
    save({"ok"});
    EXPECT_EQ(typed("puid"), "M7") << "the user's own";
    type("puid", "PAT00000004");
    save();
    EXPECT_EQ(stored("PAT00000004")->info.lastName, "Moreau");
}

TEST_F(PatientEditing, ChangesAPatientAndHisIdentifier)
{
    makeFile(root + "/PAT00000001_KV/letter.txt");
    edit();
    EXPECT_TRUE(view.mayCloseWindow()) << "nothing typed, nothing asked";
    type("lastName", "Durand-Petit");
    type("puid", "D7");
    onNextBox([](QDialog &question) { QTest::keyClick(&question, Qt::Key_Return); });
    EXPECT_FALSE(view.showPage(Page::PatientList));
    EXPECT_EQ(typed("lastName"), "Durand-Petit");

    EXPECT_EQ(save({"ok"}), QStringList(text(Txt::DoYouConfirmTheseChangesForThis)));
    EXPECT_EQ(page(), Page::PatientList);
    EXPECT_EQ(registered(), "D7");
    EXPECT_EQ(shell.identity.lastName, "Durand-Petit");
    EXPECT_EQ(stored("D7")->info.freeNotes, "Sleeps well.");
    EXPECT_EQ(QDir(root).entryList(QDir::Dirs | QDir::NoDotAndDotDot), QStringList("D7_KV"));
    EXPECT_TRUE(QFile::exists(root + "/D7_KV/letter.txt"));
}

TEST_F(PatientEditing, LosesNothingWhenAFileCannotBeWritten)
{
    // Folders stand where the files should go.
    edit();
    type("lastName", "Petit");
    type("puid", "D7");
    const QString file = root + "/PAT00000001_KV/PAT00000001.kv1";
    ASSERT_TRUE(QFile::rename(file, home.file("record")) && QDir().mkpath(file + "/full"));
    save({"ok"});
    EXPECT_EQ(page(), Page::EditPatient);
    EXPECT_EQ(typed("lastName"), "Petit");
    EXPECT_FALSE(told->messages().empty());
    ASSERT_TRUE(QDir(file).removeRecursively() && QFile::rename(home.file("record"), file))
        << "the folder has its old name again";
    EXPECT_EQ(registered(), "PAT00000001");

    save({"ok"});
    EXPECT_EQ(stored("D7")->info.lastName, "Petit");

    view.showPage(Page::NewPatient);
    type("lastName", "Moreau");
    type("puid", "M1");
    const QString list = root + "/puidlist.kv0";
    ASSERT_TRUE(QFile::remove(list) && QDir().mkpath(list + "/full"));
    const std::size_t before = told->messages().size();
    save();
    EXPECT_EQ(page(), Page::NewPatient);
    EXPECT_GT(told->messages().size(), before);
    EXPECT_FALSE(QFile::exists(root + "/M1_KV"));
    ASSERT_TRUE(QDir(list).removeRecursively());
    type("home.line1", QString(40, 'x')); // his record becomes longer than the other's
    {
        const FullDisk disk(static_cast<rlim_t>(QFileInfo(root + "/D7_KV/D7.kv1").size()));
        save();
    }
    EXPECT_FALSE(QFile::exists(root + "/M1_KV")) << "its beginnings would keep the identifier";
    save();
    EXPECT_EQ(registered(), "M1 D7");
}

TEST_F(PatientEditing, NeverFilesANewPatientOverAnother)
{
    CSLDataPatient another("PAT00000001", root);
    CPUIDFinder(root).Load();
    CSLDataPatient beingCopied("PAT00000002", root); // by another computer, which lists him at the end
    makeFile(root + "/PAT00000002_KV/PAT00000002.kv1", "another");
    const RememberedListing listing("PAT00000002_KV");
    const auto before = contentOf(root);
    for (CSLDataPatient *patient : {&another, &beingCopied})
        EXPECT_EQ(saveNewPatient(*patient).message, text(Txt::NumberAlreadyExists));
    EXPECT_EQ(contentOf(root), before);
}

TEST_F(PatientEditing, ReplacesADamagedFileOnlyAfterAQuestion)
{
    stored("PAT00000001")->SetCurrentDevice(DeviceType::Auto2700, "SIM1", true);
    CPUIDFinder(root).Load();
    const QString file = root + "/PAT00000001_KV/PAT00000001.kv1";
    makeFile(file, "damaged");
    edit();
    EXPECT_EQ(typed("lastName"), "Durand");
    type("firstName", "Marie");
    save({"ok", "cancel"});
    EXPECT_EQ(readWholeFile(file), "damaged");
    save({"ok", "ok"});
    EXPECT_EQ(stored("PAT00000001")->info.firstName, "Marie");
    EXPECT_EQ(stored("PAT00000001")->device().serialNumber, "SIM1") << "the list knows it";
    EXPECT_EQ(QDir(root + "/PAT00000001_KV").entryList({"*damaged*"}).size(), 1);

    // Another computer has repaired it when the question is answered.
    const QByteArray sound = readWholeFile(file);
    makeFile(file, "damaged");
    edit();
    type("home.town", "Lyon");
    onNextBox([&](QDialog &confirmation) {
        onNextBox([&](QDialog &question) {
            makeFile(file, sound);
            question.findChild<QPushButton *>("ok")->click();
        });
        confirmation.findChild<QPushButton *>("ok")->click();
    });
    save();
    EXPECT_EQ(stored("PAT00000001")->info.firstName, "Marie") << "which no list knows";
    EXPECT_EQ(stored("PAT00000001")->info.home.town, "Lyon");
    EXPECT_EQ(QDir(root + "/PAT00000001_KV").entryList({"*damaged*"}).size(), 1);

    makeFile(file, sound.first(sound.size() / 2));
    ASSERT_TRUE(QFile::remove(CPUIDFinder(root).listFile()));
    edit();
    EXPECT_EQ(typed("lastName"), "Durand") << "half a record tells more than a list made after it was cut";
}

TEST(ContactEditor, GivesBackWhatNobodyTouched)
{
    const TestHome home;
    PatientContact contact;
    contact.puid = "PAT1";
    contact.info.lastName = QString(50, 'x') + "\"\n";
    contact.info.birthDate = CMyOleDateTime(1850, 1, 1, 0, 0, 0);
    contact.info.maritalStatus = 9;
    contact.info.height = 178;
    contact.info.weight = 93;
    contact.info.freeNotes = "Notes";
    contact.insurance.web = "example.org";
    contact.physicians[2].Title = 7;
    for (const bool isMetric : {true, false}) {
        CPatientContactInfoEdit editor(contact, {}, isMetric);
        editor.findChild<QAbstractButton *>("practitioner1.clear-practitioner")->click(); // there is none
        EXPECT_FALSE(editor.hasChanges());
        EXPECT_TRUE(editor.isBirthDateValid());
        auto *height = editor.findChild<QLineEdit *>("height");
        EXPECT_EQ(height->text(), isMetric ? "178" : "70.1");
        const PatientContact same = editor.GetData();
        EXPECT_EQ(same.info.lastName, contact.info.lastName);
        EXPECT_EQ(same.info.birthDate, contact.info.birthDate);
        EXPECT_EQ(same.info.maritalStatus, 9);
        EXPECT_EQ(same.info.height, 178);
        EXPECT_EQ(same.info.freeNotes, "Notes");
        EXPECT_EQ(same.insurance, contact.insurance);
        EXPECT_EQ(same.physicians, contact.physicians);

        height->clear();
        QTest::keyClicks(height, "70");
        EXPECT_TRUE(editor.hasChanges());
        EXPECT_EQ(editor.GetData().info.height, isMetric ? 70 : 178);
        EXPECT_EQ(editor.GetData().info.weight, 93);

        auto *name = editor.findChild<QLineEdit *>("lastName");
        name->setText(QString(50, 'y'));
        EXPECT_FALSE(editor.overfilledField()) << "a longer name than the form takes can be corrected";
        name->setText(QString(51, 'y'));
        EXPECT_TRUE(editor.overfilledField());
    }
}

TEST(ContactEditor, KeysLeadThroughTheFieldsAndTheWheelChangesNothing)
{
    const TestHome home;
    CPatientContactInfoEdit editor({}, {}, true);
    editor.show();
    const struct {
        const char *from;
        Qt::Key key;
        const char *to;
    } cases[] = {{"lastName", Qt::Key_Return, "maidenName"},
                 {"lastName", Qt::Key_Up, "relationship"},
                 {"relationship", Qt::Key_Down, "lastName"},
                 {"birthDate", Qt::Key_Tab, "sex"},
                 {"socialSecurityNumber", Qt::Key_Return, "home.line1"}};
    for (const auto &[from, key, to] : cases) {
        auto *field = editor.findChild<QLineEdit *>(from);
        field->setFocus();
        QTest::keyClick(field, key);
        EXPECT_EQ(editor.focusWidget()->objectName(), to) << from;
    }

    auto *list = editor.findChild<QComboBox *>("maritalStatus");
    QWheelEvent wheel({5, 5}, list->mapToGlobal(QPointF(5, 5)), {}, {0, -120}, {}, {}, Qt::NoScrollPhase,
                      false);
    QApplication::sendEvent(list, &wheel);
    EXPECT_EQ(list->currentIndex(), 0);
}

TEST(ContactEditor, CallsEachFieldByItsCaption)
{
    const TestHome home;
    CPatientContactInfoEdit editor({}, {}, true);
    editor.show();
    for (const auto &[name, caption] : {std::pair("maidenName", "Maiden Name"),
                                        {"height", "Height"},
                                        {"home.postcode", "Postcode"},
                                        {"bestHourToVisit", "Best hour to visit"},
                                        {"practitioner3.state", "Third practitioner, State"},
                                        {"practitioner3.phone2", "Third practitioner, Phone"}}) {
        auto *field = editor.findChild<QLineEdit *>(name);
        nameForScreenReader(*field);
        EXPECT_EQ(QAccessible::queryAccessibleInterface(field)->text(QAccessible::Name), caption) << name;
    }
}

TEST(ContactEditor, ReadsBirthDatesAsPeopleTypeThem)
{
    const struct {
        const char *typed;
        std::optional<CMyOleDateTime> expected;
    } cases[] = {
        {"17/05/1960", someBirthDate},  {"17.5.1960", someBirthDate}, {"17051960", someBirthDate},
        {" 17 5 1960 ", someBirthDate}, {"", CMyOleDateTime::null()}, {"01/01/1900", CMyOleDateTime::null()},
        {"17/05/60", std::nullopt},     {"1751960", std::nullopt},    {"31/02/1960", std::nullopt},
        {"17/05/1860", std::nullopt},   {"01/01/2999", std::nullopt}, {"May 1960", std::nullopt}};
    for (const auto &[typed, expected] : cases)
        EXPECT_EQ(readBirthDate(typed), expected) << typed;
}
