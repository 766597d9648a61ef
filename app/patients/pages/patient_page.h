#pragma once

#include <QString>
#include <QWidget>

/// One page of the patient manager; made when it is entered, deleted when it is left.
class PatientPage : public QWidget
{
public:
    using QWidget::QWidget;

    virtual QString title() const = 0;       ///< for the header band; empty: a white page without band
    virtual bool mayLeave() { return true; } ///< asks its own question
    virtual void notesChanged() {}
    virtual void languageChanged() {}
};
