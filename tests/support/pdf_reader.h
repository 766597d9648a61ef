#pragma once

#include <QImage>
#include <QProcess>
#include <QStringList>

/// A PDF file as an independent reader sees it.
class PdfReader
{
public:
    explicit PdfReader(QString path, QString password = {})
        : m_path(std::move(path)), m_password(std::move(password))
    {
    }

    /// The text of each page, in the lines in which it stands; no page when the file does not open.
    QStringList pages() const
    {
        QStringList texts = QString::fromUtf8(run("pdftotext", {"-layout", m_path, "-"})).split('\f');
        texts.removeLast();
        return texts;
    }
    QString text() const { return pages().join('\n'); }
    /// Only what stands in that part of the pages, in points.
    QString textIn(const QRect &area) const
    {
        const auto n = [](int value) { return QString::number(value); };
        return QString::fromUtf8(run("pdftotext", {"-layout", "-x", n(area.x()), "-y", n(area.y()), "-W",
                                                   n(area.width()), "-H", n(area.height()), m_path, "-"}));
    }
    QString fonts() const { return QString::fromUtf8(run("pdffonts", {m_path})); }
    /// One pixel for each point.
    QImage picture(int page = 1) const
    {
        const QString number = QString::number(page);
        return QImage::fromData(run("pdftoppm", {"-r", "72", "-f", number, "-l", number, m_path}));
    }

private:
    QByteArray run(const QString &program, QStringList arguments) const
    {
        if (!m_password.isEmpty())
            arguments = QStringList{"-upw", m_password} + arguments;
        QProcess process;
        process.start(program, arguments);
        process.waitForFinished();
        return process.readAllStandardOutput();
    }

    QString m_path, m_password;
};
