#pragma once

#include <QString>

/// Tells a patient's companion file of the nights with oximetry that another one lists: for recordings that
/// have been copied into his folder. What it knows already stays.
void AddOximetryNights(const QString &fromCompanion, const QString &toCompanion);
