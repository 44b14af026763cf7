#include "base/math/XorshiftRandom.h"

namespace vexil {

// From -2 toward 3 the wrapped span is 5, so the offset is 0 to 4. Equal ends return early,
// without a draw, as the modulus would be 0.
int32_t XorshiftRandom::RangeInt(int32_t min, int32_t max) {
    if (min == max) return min;
    // Unsigned, because the span may not fit a signed integer.
    const auto from = static_cast<uint32_t>(min), to = static_cast<uint32_t>(max);
    return static_cast<int32_t>(min < max ? from + Next() % (to - from) : from - Next() % (from - to));
}

Vector3f XorshiftRandom::OnUnitSphere() {
    // Equal steps in z cut equal areas from a sphere, so points do not crowd at the poles.
    const float z = RangeFloat(-1, 1);
    const float angle = RangeFloat(0, 2 * kPi);
    const float radius = std::sqrt(1 - z * z);
    return {radius * std::cos(angle), radius * std::sin(angle), z};
}

Vector3f XorshiftRandom::InsideUnitSphere() {
    const Vector3f direction = OnUnitSphere();
    // Volume grows with the cube of the radius, hence the cube root.
    return direction * std::pow(NextFloat(), 1.0f / 3);
}

}  // namespace vexil
