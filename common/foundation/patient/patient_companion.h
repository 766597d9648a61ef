#pragma once

#include <QString>

#include <memory>

namespace tinyxml2
{
class XMLDocument;
class XMLElement;
} // namespace tinyxml2

/// The readable companion beside a patient file: thresholds, parts of the notes and the nights with oximetry.
/// A patient's record opens it for all that he holds, `CSLDataOxyIndex` for the nights: never hold two
/// documents of one file.
class XMLPatientFile
{
public:
    XMLPatientFile();
    ~XMLPatientFile();

    /// The companion of a stored file: its name up to the last `separator` of its last component.
    static QString pathFor(const QString &storedFile, QChar separator = '.');

    enum class Found {
        Nothing,
        Locked,  ///< there, but it cannot be opened: what it holds must not be replaced
        Damaged, ///< no UTF-8 or no XML
        Content
    };
    /// Reads whatever can be read, also under a foreign declaration.
    Found read(const QString &path);
    /// Opens for changing: what is there, or a new document. A damaged file is set aside (".bad" appended)
    /// first. False when it is there but cannot be opened or moved.
    bool openOrCreate(const QString &path);

    /// True only for a file that begins with the declaration of this program.
    bool Load(const QString &path);
    /// What Save() writes.
    QByteArray bytes() const;
    /// True only when all bytes are on disk.
    bool Save(const QString &path);
    bool Create(const QString &path);

    /// An analysis value of the patient; `out` stays when there is none of that name, or no number.
    void parameter(const char *name, int &out) const;
    void setParameter(const char *name, int value);
    // One value each; the program goes through the table in analysis_thresholds.cpp.
    void GetLkTimePercent(int &out) const { parameter("LkTimePercent", out); }
    void GetAHIDispLowThreshold(int &out) const { parameter("AHIDispLowThreshold", out); }
    void GetAHIDispHighThreshold(int &out) const { parameter("AHIDispHighThreshold", out); }
    void GetExcludeTimeOverLimitLeak(int &out) const { parameter("ExcludeTimeOverLimitLeak", out); }
    void GetPCTOVLLLowTH(int &out) const { parameter("PCTOVLLLowTH", out); }
    void GetPCTOVLLHighTH(int &out) const { parameter("PCTOVLLHighTH", out); }
    void GetLeakDisplay(int &out) const { parameter("LeakDisplay", out); }
    void SetLkTimePercent(int value) { setParameter("LkTimePercent", value); }
    void SetAHIDispLowThreshold(int value) { setParameter("AHIDispLowThreshold", value); }
    void SetAHIDispHighThreshold(int value) { setParameter("AHIDispHighThreshold", value); }
    void SetExcludeTimeOverLimitLeak(int value) { setParameter("ExcludeTimeOverLimitLeak", value); }
    void SetPCTOVLLLowTH(int value) { setParameter("PCTOVLLLowTH", value); }
    void SetPCTOVLLHighTH(int value) { setParameter("PCTOVLLHighTH", value); }
    void SetLeakDisplay(int value) { setParameter("LeakDisplay", value); }

    /// Line breaks are LF in the file and CR LF in memory.
    void SetHDdataText(const char *element, const QString &text);
    void GetHDdataText(const char *element, QString &out) const;

    /// "Patient" / "HDdata", made when it is missing; null when the document holds a parse error.
    tinyxml2::XMLElement *hdData(bool create);

private:
    std::unique_ptr<tinyxml2::XMLDocument> m_document;
};
