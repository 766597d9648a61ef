#include "common/foundation/patient/insurance.h"

void CSLDataInsuranceInfo::Serialize(Archive &archive)
{
    archive.version();
    archive &name &address1 &address2 &postcode &town &state &country;
    archive &phone &fax &email &web;
}
