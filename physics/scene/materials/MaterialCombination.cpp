/*
 * Merges the friction and restitution of two materials into the values of a contact. Dynamic
 * friction is worked out first, since it is the lower bound for static friction. The anisotropic
 * path also picks the material that leads, lays its direction into the contact plane and falls
 * back to equal friction in both tangents if that direction is too close to the normal.
 */
#include "physics/scene/materials/MaterialCombination.h"

#include <numeric>

#include "physics/scene/Parameters.h"

namespace ph {
namespace {

float combine(float a, float b, PhCombineMode mode) {
    switch (mode) {
        case PhCombineMode::kAverage: return (a + b) * 0.5f;
        case PhCombineMode::kMin: return std::min(a, b);
        case PhCombineMode::kMultiply: return a * b;
        default: return std::max(a, b);
    }
}

float combineDynamic(float a, float b, PhCombineMode mode) {
    // The scale is a global parameter, and the bound keeps the result from going below zero.
    return std::max(combine(a, b, mode) * sdkParameters[PhParameter::kDynamicFrictionScale], 0.0f);
}

float combineStatic(float a, float b, PhCombineMode mode, float dynamicFriction) {
    // At scales of 1, static frictions averaging 0.4 with a dynamic friction of 0.6 give 0.6, so a
    // resting contact never holds less than a sliding one.
    return std::max(combine(a, b, mode) * sdkParameters[PhParameter::kStaticFrictionScale], dynamicFriction);
}

bool setsFrictionDirections(const PhMaterialDesc& material, const PhMaterialDesc& other) {
    const auto isAnisotropic = [](const PhMaterialDesc& m) { return m.flags.has(PhMaterialFlag::kAnisotropic); };
    const auto anisotropy = [](const PhMaterialDesc& m) { return std::fabs(m.dynamicFriction - m.dynamicFrictionV); };
    // A lone anisotropic material leads. If both are, the wider gap between the two dynamic values
    // wins: 0.8 and 0.2 lead over 0.5 and 0.4. On a tie the second surface leads.
    return !isAnisotropic(other) || (isAnisotropic(material) && anisotropy(material) > anisotropy(other));
}

}  // namespace

float combineRestitution(const PhMaterialDesc& material0, const PhMaterialDesc& material1) {
    // The mode with the greater enum value wins, so the order of the two materials does not
    // matter.
    const PhCombineMode mode = std::max(material0.restitutionCombineMode, material1.restitutionCombineMode);
    return combine(material0.restitution, material1.restitution, mode);
}

CombinedFriction combineFriction(const PhMaterialDesc& material0, const PhMaterialDesc& material1) {
    const PhCombineMode mode = std::max(material0.frictionCombineMode, material1.frictionCombineMode);
    const float sliding = combineDynamic(material0.dynamicFriction, material1.dynamicFriction, mode);
    const float resting = combineStatic(material0.staticFriction, material1.staticFriction, mode, sliding);
    return {resting, resting, sliding, sliding, material0.flags | material1.flags};
}

ContactFriction combineAnisotropicFriction(const Surface& surface0, const Surface& surface1, const PhVec3& normal) {
    const bool firstLeads = setsFrictionDirections(surface0.material, surface1.material);
    const Surface& leader = firstLeads ? surface0 : surface1;
    const PhMaterialDesc& primary = leader.material;
    const PhMaterialDesc& other = firstLeads ? surface1.material : surface0.material;

    // The other material's own directions are not used. If it is anisotropic too, it counts with
    // the mean of its two values.
    const bool averaged = other.flags.has(PhMaterialFlag::kAnisotropic);
    const float sliding =
        averaged ? std::midpoint(other.dynamicFriction, other.dynamicFrictionV) : other.dynamicFriction;
    const float resting = averaged ? std::midpoint(other.staticFriction, other.staticFrictionV) : other.staticFriction;
    const PhCombineMode mode = std::max(primary.frictionCombineMode, other.frictionCombineMode);

    ContactFriction result;
    result.dynamicFriction = combineDynamic(primary.dynamicFriction, sliding, mode);
    result.dynamicFrictionV = std::min(combineDynamic(primary.dynamicFrictionV, sliding, mode), 1.0f);
    // Each tangent has its own lower bound, so both dynamic values must be there already.
    result.staticFriction = combineStatic(primary.staticFriction, resting, mode, result.dynamicFriction);
    result.staticFrictionV = combineStatic(primary.staticFrictionV, resting, mode, result.dynamicFrictionV);
    result.flags = primary.flags | other.flags;

    constexpr float kMinTangentLength = 0.01f;
    PhVec3 tangent = leader.rotation * primary.dirOfAnisotropy;
    // Removes the part along the normal, which leaves the direction within the contact plane.
    tangent -= normal * dot(tangent, normal);
    // `unitize` returns the former length while it normalizes. For a unit direction that is the
    // sine of its angle to the normal, so 0.01 is about 0.6 degrees.
    if (tangent.unitize() > kMinTangentLength) {
        result.tangents = {tangent, cross(normal, tangent)};
        return result;
    }
    result.flags.clear(PhMaterialFlag::kAnisotropic);
    result.tangents = PhBuildPerpendicularAxes(normal);
    // With no usable direction, the tangents are arbitrary and must not affect the friction.
    // Values of 0.8 and 0.2 both become 0.5. Static friction stays at or above dynamic friction,
    // as that held for each tangent before.
    result.dynamicFriction = result.dynamicFrictionV = std::midpoint(result.dynamicFriction, result.dynamicFrictionV);
    result.staticFriction = result.staticFrictionV = std::midpoint(result.staticFriction, result.staticFrictionV);
    return result;
}

}  // namespace ph
