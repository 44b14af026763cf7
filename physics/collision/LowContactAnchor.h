#pragma once

#include <span>

#include "physics/collision/LowContactMethod.h"
#include "physics/foundation/LowMemory.h"

namespace ph {

/// A contact that is followed from step to step. It remembers where on each body it began, so that the solver can
/// measure how far the bodies have slid since.
struct LowContactAnchor {
    PhVec3 point{};           ///< In the world, in this step.
    PhVec3 localPoint[2]{};   ///< Where the contact began, in the frames of body 0 and body 1.
    PhVec3 localNormal[2]{};  ///< Its normal at that time, in the same frames.
    PhVec3 positionError{};   ///< In `frame`: the separation plus the offset, then the slide along y and z.
    PhQuat frame{};           ///< Turns the x axis onto the normal.
    uint32_t feature0 = 0;
    uint32_t feature1 = 0;
    bool refreshed = false;  ///< Built or matched in this update. The owner clears it between steps.
};

/// The shortest rotation that turns the x axis onto a unit vector.
PhQuat QuatFromXAxisTo(const PhVec3& direction);

/// Replaces the anchors by one new anchor for each contact.
void LowBuildContactAnchors(const PhMat34& pose0, const PhMat34& pose1, LowArray<LowContactAnchor>& anchors,
                            std::span<const LowContact> contacts, float separationOffset);

/// Refreshes the anchors if they pair off with the contacts, each pair closer than `matchDistance` on both bodies and
/// with nearly the same normal. Otherwise builds them all anew.
void LowUpdateContactAnchors(const PhMat34& pose0, const PhMat34& pose1, LowArray<LowContactAnchor>& anchors,
                             std::span<const LowContact> contacts, float matchDistance, float separationOffset);

}  // namespace ph
