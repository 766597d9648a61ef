#pragma once

#include "app/patients/registry/patient_identity.h"

#include <QString>

#include <functional>
#include <optional>
#include <vector>

/// The columns of the patient list; each sorts by what it shows.
enum class PatientColumn { LastName, FirstName, BirthDate, Identifier, Device, SerialNumber };

/// What a column is sorted by, ignoring case.
QString sortKey(const CPUIDIdentity &patient, PatientColumn column);

bool isInOrder(const std::vector<CPUIDIdentity> &patients, PatientColumn column);
/// The column by which a list stands, told from its order alone; nothing when it is out of order.
std::optional<PatientColumn> findOrder(const std::vector<CPUIDIdentity> &patients);

/// Equal patients stay as they stand.
void sortPatients(std::vector<CPUIDIdentity> &patients, PatientColumn column);
void sortPatients(std::vector<CPUIDIdentity> &patients,
                  const std::function<QString(const CPUIDIdentity &)> &key);
