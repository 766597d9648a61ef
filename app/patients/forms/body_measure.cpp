#include "app/patients/forms/body_measure.h"

#include "common/foundation/values/device_values.h"
#include "common/foundation/values/typed_numbers.h"

std::optional<int> BodyMeasure::read(const QString &typed) const
{
    if (typed.trimmed().isEmpty())
        return 0;
    const std::optional<double> number = readNumber(typed);
    const int kept = number ? unit.read(QString::number(*number)) : 0;
    return limits.allow(kept) ? std::optional(kept) : std::nullopt;
}

std::array<BodyMeasure, 2> bodyMeasures(bool isMetric)
{
    using Info = CSLDataPatientInfo;
    using Unit = BodyMeasure::Unit;
    const auto asItIs = [](int number) { return QString::number(number); };
    const auto rounded = [](const QString &number) { return CDM::Round(number.toDouble()); };
    const Unit centimetres{Txt::Cm, asItIs, rounded}, kilograms{Txt::Kg, asItIs, rounded};
    const Unit inches{Txt::In, CDM::ConvertCentimetersToInches, CDM::ConvertInchToCentimeters};
    const Unit pounds{Txt::Lb, CDM::ConvertKilogramsTolb, CDM::ConvertLbsToKilograms};
    return {{{"height", Txt::Height, &Info::height, heightLimits, isMetric ? centimetres : inches},
             {"weight", Txt::Weight, &Info::weight, weightLimits, isMetric ? kilograms : pounds}}};
}
