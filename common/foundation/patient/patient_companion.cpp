#include "common/foundation/patient/patient_companion.h"

#include "common/foundation/files/shared_names.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/storage/file_tools.h"

#include <tinyxml2.h>

using tinyxml2::XMLElement;

namespace
{

constexpr char declarationText[] = R"(xml version="1.0" encoding="UTF-8" standalone="yes")";

bool hasOurDeclaration(const tinyxml2::XMLDocument &document)
{
    const tinyxml2::XMLNode *first = document.FirstChild();
    return first && first->ToDeclaration() && qstrcmp(first->Value(), declarationText) == 0;
}

/// Adds what is missing of declaration and root; everything else stays.
void complete(tinyxml2::XMLDocument &document)
{
    tinyxml2::XMLNode *first = document.FirstChild();
    if (first && first->ToDeclaration())
        first->SetValue(declarationText);
    else
        document.InsertFirstChild(document.NewDeclaration(declarationText));
    if (!document.FirstChildElement("Patient"))
        document.InsertEndChild(document.NewElement("Patient"));
}

XMLElement *root(tinyxml2::XMLDocument &document)
{
    return document.Error() ? nullptr : document.FirstChildElement("Patient");
}

/// The parser stops without an error at a zero byte or a stray end tag, and leaves a document that looks
/// empty.
bool stoppedEarly(const tinyxml2::XMLDocument &document, const QByteArray &bytes)
{
    const qsizetype declarationEnd = bytes.indexOf("?>");
    return !document.RootElement() &&
           !bytes.mid(declarationEnd < 0 ? 0 : declarationEnd + 2).trimmed().isEmpty();
}

XMLElement *childOrNew(XMLElement &parent, const char *name)
{
    XMLElement *child = parent.FirstChildElement(name);
    return child ? child : parent.InsertNewChildElement(name);
}

} // namespace

XMLPatientFile::XMLPatientFile() : m_document(std::make_unique<tinyxml2::XMLDocument>()) {}

XMLPatientFile::~XMLPatientFile() = default;

QString XMLPatientFile::pathFor(const QString &storedFile, QChar separator)
{
    const qsizetype end = storedFile.lastIndexOf(separator);
    return pathIgnoringCase((end > storedFile.lastIndexOf('/') ? storedFile.left(end) : storedFile) +
                            g_ExtPatientXml);
}

XMLPatientFile::Found XMLPatientFile::read(const QString &path)
{
    m_document->Clear();
    try {
        const QByteArray bytes = readWholeFile(path);
        const bool isSound = bytes.isValidUtf8() &&
                             m_document->Parse(bytes.constData(), static_cast<std::size_t>(bytes.size())) ==
                                 tinyxml2::XML_SUCCESS;
        return isSound && !stoppedEarly(*m_document, bytes) ? Found::Content : Found::Damaged;
    } catch (const FileError &error) {
        return error.cause == FileError::Cause::Missing ? Found::Nothing : Found::Locked;
    }
}

bool XMLPatientFile::openOrCreate(const QString &path)
{
    const Found found = read(path);
    if (found == Found::Locked || (found == Found::Damaged && !setAside(path, ".bad")))
        return false;
    if (found == Found::Damaged)
        m_document->Clear();
    complete(*m_document);
    return true;
}

bool XMLPatientFile::Load(const QString &path)
{
    return read(path) == Found::Content && hasOurDeclaration(*m_document);
}

QByteArray XMLPatientFile::bytes() const
{
    tinyxml2::XMLPrinter printer;
    m_document->Print(&printer);
    return QByteArray(printer.CStr(), printer.CStrSize() - 1).replace("\n", "\r\n");
}

bool XMLPatientFile::Save(const QString &path)
{
    if (m_document->Error())
        return false;
    try {
        writeWholeFile(path, bytes());
        return true;
    } catch (const FileError &) {
        return false;
    }
}

bool XMLPatientFile::Create(const QString &path)
{
    if (m_document->Error())
        return false;
    complete(*m_document);
    return Save(path);
}

XMLElement *XMLPatientFile::hdData(bool create)
{
    XMLElement *patient = root(*m_document);
    if (!patient)
        return nullptr;
    return create ? childOrNew(*patient, "HDdata") : patient->FirstChildElement("HDdata");
}

void XMLPatientFile::SetHDdataText(const char *element, const QString &text)
{
    if (XMLElement *data = hdData(true))
        childOrNew(*data, element)->SetText(QString(text).replace("\r\n", "\n").toUtf8().constData());
}

void XMLPatientFile::GetHDdataText(const char *element, QString &out) const
{
    const XMLElement *patient = root(*m_document);
    const XMLElement *data = patient ? patient->FirstChildElement("HDdata") : nullptr;
    if (const XMLElement *found = data ? data->FirstChildElement(element) : nullptr)
        out = QString::fromUtf8(found->GetText()).replace('\n', "\r\n");
}

void XMLPatientFile::parameter(const char *name, int &out) const
{
    const XMLElement *patient = root(*m_document);
    const XMLElement *parameters = patient ? patient->FirstChildElement("PatientParam") : nullptr;
    if (const XMLElement *found = parameters ? parameters->FirstChildElement(name) : nullptr)
        found->QueryIntText(&out);
}

void XMLPatientFile::setParameter(const char *name, int value)
{
    XMLElement *patient = root(*m_document);
    if (!patient)
        return;
    XMLElement *parameters = patient->FirstChildElement("PatientParam");
    if (!parameters) {
        parameters = m_document->NewElement("PatientParam");
        patient->InsertFirstChild(parameters);
    }
    childOrNew(*parameters, name)->SetText(value);
}
