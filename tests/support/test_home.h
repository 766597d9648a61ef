#pragma once

#include <QString>
#include <QTemporaryDir>

/// A folder of its own for everything the program keeps; made before any record is built.
class TestHome
{
public:
    TestHome();
    ~TestHome();

    QString path() const { return m_folder.path(); }
    QString file(const QString &name) const { return m_folder.filePath(name); }

private:
    QTemporaryDir m_folder;
    QByteArray m_before;
};
