/*
 * Keeps the shared parameter values within the limits of one table of rows. reset writes the
 * defaults from the rows, set checks a value against them before storing it, and get guards the
 * unchecked operator[]. The change count tells scenes when to apply the values again.
 */
#include "physics/scene/Parameters.h"

#include "physics/foundation/Report.h"
#include "physics/foundation/math/Scalar.h"

namespace ph {
namespace {

/// The default and the range of the parameters `first` to `last`. Those in no row are 0 and accept any value.
struct ParameterRow {
    uint32_t first;
    uint32_t last;
    float initial = 0;
    float min = 0;
    float max = kMaxFloat;
};

// Rows must not overlap, since reset lets the last match win and isInRange the first, and they
// must end below kCount, because reset does not check the index. Equal limits pin a parameter: 78
// accepts only 925.
constexpr ParameterRow kRows[] = {
    {0, 0, 0.8f},
    {1, 1, 0.025f},
    {2, 2, 0.0225f},
    {3, 3, 0.0196f},
    {4, 4, -2, -kMaxFloat, 0},
    {5, 6, 1},
    {7, 7, 7},
    {8, 14},
    {22, 22},
    {27, 29},
    {33, 45},
    {47, 67},
    {68, 68, 1},
    {69, 70, 1, 0, 1},
    {71, 72, 0, 0, 1},
    {73, 73, 0.01f},
    {74, 74},
    {75, 75, 0.001f},
    {76, 76, 5},
    {77, 77, 0.005f},
    {78, 78, 925, 925, 925},
    {79, 79, 4096, 4096, 4096},
    {80, 91},
    {96, 96, 0, 0, 1},
    {97, 97, 0.001f, kFloatEpsilon},
    {98, 98, 1, 0, 1},
    {99, 100, 0, 0, 1},
};

bool isInRange(uint32_t index, float value) {
    for (const ParameterRow& row : kRows) {
        // Both comparisons fail for NaN, so a parameter that has a row refuses it.
        if (row.first <= index && index <= row.last) return row.min <= value && value <= row.max;
    }
    return true;
}

}  // namespace

void ParameterTable::reset() {
    values.fill(0);
    for (const ParameterRow& row : kRows) {
        for (uint32_t index = row.first; index <= row.last; ++index) values[index] = row.initial;
    }
    ++changeCount;
}

bool ParameterTable::set(PhParameter parameter, float value) {
    // Counted before the check, so a refused value raises the count as well.
    ++changeCount;
    const auto index = static_cast<uint32_t>(parameter);
    if (index >= kCount || !isInRange(index, value)) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "setParameter: parameter value out of range.");
        return false;
    }
    values[index] = value;
    return true;
}

float ParameterTable::get(PhParameter parameter) const {
    if (static_cast<uint32_t>(parameter) >= kCount) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "getParameter: param is not an enum.");
        return 0;
    }
    return (*this)[parameter];
}

bool ParameterTable::drawsContacts() const {
    using enum PhParameter;
    return isOn(kVisualizeContactPoint) || isOn(kVisualizeContactNormal) || isOn(kVisualizeContactError) ||
           isOn(kVisualizeContactForce);
}

}  // namespace ph
