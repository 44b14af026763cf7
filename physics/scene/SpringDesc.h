#pragma once

namespace ph {

/// A spring and a damper that pull a length or an angle towards a target.
struct PhSpringDesc {
    float spring = 0;
    float damper = 0;
    float targetValue = 0;

    bool operator==(const PhSpringDesc&) const = default;
};

}  // namespace ph
