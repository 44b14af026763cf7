#pragma once

#include "physics/scene/PublicTypes.h"
#include "physics/scene/joints/JointSettings.h"

namespace ph {

/// What the descriptors of all kinds of joint share. Each side has a frame, given in that of its actor or in the world.
struct PhJointDesc : CommonJointSettings {
    std::array<PhActor*, 2> actor{};                    ///< Different, and dynamic or kinematic; null is the world.
    std::array<PhVec3, 2> localNormal{kAxisX, kAxisX};  ///< Unit vectors at right angles to the axes.
    std::array<PhVec3, 2> localAxis{kAxisZ, kAxisZ};
    std::array<PhVec3, 2> localAnchor{};
    void* userData = nullptr;
    const char* name = nullptr;  ///< Not copied.

    virtual ~PhJointDesc() = default;
    virtual PhJointType getType() const = 0;
    /// Names the first field that is wrong. Null if a joint can be made of it.
    virtual const char* findFault() const;
    bool isValid() const { return !findFault(); }

    /// Leaves the settings of the kind as they are.
    void setToDefault();
};

/// Put both anchors, or both axes and normals, on one point or direction of the world. They need the actors.
void DynJointDescAnchorFromWorld(PhJointDesc& desc, const PhVec3& point);
void DynJointDescAxisFromWorld(PhJointDesc& desc, const PhVec3& axis);

/// The descriptor of one kind: the common fields, and those of its `KindSettings`.
template <PhJointType kJointType, class KindSettings = NoJointSettings>
struct PhJointDescOf : PhJointDesc, KindSettings {
    using Settings = KindSettings;

    PhJointType getType() const final { return kJointType; }
    const char* findFault() const override {
        const KindSettings& settings = *this;
        const bool areNumbers = settings == settings;  // A NaN differs from itself.
        return areNumbers ? PhJointDesc::findFault() : "The settings of a joint's kind must all be numbers.";
    }
};

struct PhRevoluteJointDesc : PhJointDescOf<PhJointType::kRevolute, RevoluteSettings> {
    const char* findFault() const override;
};

using PhPrismaticJointDesc = PhJointDescOf<PhJointType::kPrismatic>;
using PhCylindricalJointDesc = PhJointDescOf<PhJointType::kCylindrical>;
using PhSphericalJointDesc = PhJointDescOf<PhJointType::kSpherical, SphericalSettings>;
using PhPointOnLineJointDesc = PhJointDescOf<PhJointType::kPointOnLine>;
using PhPointInPlaneJointDesc = PhJointDescOf<PhJointType::kPointInPlane>;
using PhDistanceJointDesc = PhJointDescOf<PhJointType::kDistance, DistanceSettings>;
using PhPulleyJointDesc = PhJointDescOf<PhJointType::kPulley, PulleySettings>;
using PhFixedJointDesc = PhJointDescOf<PhJointType::kFixed>;
using PhD6JointDesc = PhJointDescOf<PhJointType::kD6, D6Settings>;

/// The range of `solverExtrapolationFactor`.
constexpr bool isValidExtrapolationFactor(float factor) {
    return factor >= 0.5f && factor <= 2;
}

}  // namespace ph
