#pragma once

#include <QPixmap>
#include <QWidget>

#include <array>
#include <memory>

class CPUIDIdentity;
class CSLDataPatient;
class MyButton;

/// Who the current patient is: names, address, age, physicians and photo, and what can be done with his
/// record.
class CIdentityPanel : public QWidget
{
    Q_OBJECT
public:
    explicit CIdentityPanel(QWidget *parent = nullptr);

    /// False when the record could not be used, so that only what the registry knows is shown.
    bool SetIdentity(const CPUIDIdentity &identity, const CSLDataPatient &patient);
    void clear();
    /// "Notes" stays with every patient; the others are only for views that carry them out.
    void ShowButtons(bool shown);
    /// Only the line with the names is visible.
    void setFolded(bool folded);
    void languageChanged();

    /// Where a picture of that size stands in the square for the photo.
    static QRect photoFrame(const QSize &picture);

signals:
    void editRequested();
    void deleteRequested();
    void notesRequested();
    void historyRequested();

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    int nameLeft() const;
    void placeButtons();
    void showButtons();
    void loadPhoto(const QString &path);
    void paintPerson(QPainter &painter) const;
    void paintPhoto(QPainter &painter) const;

    /// Ready to be painted; the name is empty without a patient.
    struct Person {
        QString name;
        std::array<QString, 3> address;
        QString identifier, age, bodyMass, phone;
        std::array<QString, 3> physicians;
    };
    Person m_person;
    QPixmap m_photo;
    bool m_folded = true;
    bool m_buttonsShown = false;
    int m_buttonsLeft = 0; ///< where the name must end
    MyButton *m_edit, *m_delete, *m_notes, *m_history;
};

/// The strip above the views that shows the current patient; folded, it is one line high.
class CIdentityWnd : public QWidget
{
    Q_OBJECT
public:
    explicit CIdentityWnd(QWidget *parent = nullptr);

    CIdentityPanel &panel() { return *m_panel; }

private:
    void setFolded(bool folded);

    CIdentityPanel *m_panel;
};
