#pragma once

#include "app/patients/registry/column_order.h"
#include "app/patients/registry/patient_registry.h"

#include <QString>

#include <array>
#include <cstddef>
#include <optional>
#include <vector>

class CSLDataPhysician;

using PatientCells = std::array<QString, 6>;

/// One patient's texts, by column.
PatientCells patientCells(const CPUIDIdentity &patient);

/// Puts the stored list of patients into this order. False when it was refused: the registry knows why.
bool SortPatientRegistry(CPUIDFinder &registry, PatientColumn column, const Progress &progress = {});

/// Which patients the list shows: all, those whose last name begins with a letter, or those found by a text.
struct PatientFilter {
    QChar letter; ///< a capital, which stands for its accented forms, too; null for none
    /// The beginning of a first or last name or of both, or a whole identifier or serial number; empty for
    /// none.
    QString search;
};

/// Positions in the list of those that pass the filter.
std::vector<std::size_t> findPatients(const std::vector<CPUIDIdentity> &patients,
                                      const PatientFilter &filter);

/// Positions of those who have this physician or practitioner. Opens every patient's file; nothing when the
/// user stopped.
std::optional<std::vector<std::size_t>>
findPatientsOf(const CSLDataPhysician &physician, const CPUIDFinder &registry, const Progress &progress = {});
