#pragma once

#include "common/foundation/patient/physician.h"

#include <optional>

class QWidget;

/// Lets the user choose one of the practitioners kept as files; nothing when he did not.
std::optional<CSLDataPhysician> ChoosePractitioner(QWidget *parent);
