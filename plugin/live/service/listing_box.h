#pragma once

#include "common/controls/dialogs/dialog_base.h"

/// Shows a technician what a device has answered, in letters of one width so that columns line up. The text
/// can be copied.
class ListingBox : public CQDVDialog
{
public:
    explicit ListingBox(const QString &listing, QWidget *parent = nullptr);
};
