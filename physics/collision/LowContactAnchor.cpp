/*
 * Carries the contact anchors of two bodies over to a new set of contacts. An anchor pins a point
 * and a normal in each body's frame. When every contact pairs with an old anchor, the pinned
 * points stay, and their drift apart in the world becomes the error along the surface. Otherwise
 * the whole set is rebuilt without slide.
 */
#include "physics/collision/LowContactAnchor.h"

#include <algorithm>

namespace ph {
namespace {

constexpr float kAlongAxisCosine = 0.9999f;
constexpr float kSameNormalCosine = 0.999f;

/// An anchor that knows only where the contact lies on the two bodies.
LowContactAnchor pinToBodies(const PhMat34& pose0, const PhMat34& pose1, const LowContact& contact) {
    return {.localPoint = {pose0.inverseTransform(contact.point), pose1.inverseTransform(contact.point)},
            .localNormal = {pose0.inverseRotate(contact.normal), pose1.inverseRotate(contact.normal)}};
}

bool isSamePlace(const LowContactAnchor& a, const LowContactAnchor& b, float matchDistance) {
    const auto matchesOn = [&](int body) {
        return distanceSquared(a.localPoint[body], b.localPoint[body]) < square(matchDistance) &&
               dot(a.localNormal[body], b.localNormal[body]) > kSameNormalCosine;
    };
    return matchesOn(0) && matchesOn(1);
}

/// `slide` runs from the anchor on body 1 to the anchor on body 0, in the world.
void refresh(LowContactAnchor& anchor, const LowContact& contact, const PhVec3& slide, float separationOffset) {
    anchor.point = contact.point;
    anchor.frame = QuatFromXAxisTo(contact.normal);
    anchor.positionError = anchor.frame.inverseRotate(slide);
    // In this frame x runs along the normal, where the contact's own separation counts instead of
    // the slide.
    anchor.positionError.x = contact.separation + separationOffset;
    anchor.feature0 = contact.feature0;
    anchor.feature1 = contact.feature1;
    anchor.refreshed = true;
}

}  // namespace

PhQuat QuatFromXAxisTo(const PhVec3& direction) {
    if (direction.x > kAlongAxisCosine) return {};
    if (direction.x < -kAlongAxisCosine) return {kAxisY, 0};
    // For the y axis this is (z, 1) before scaling, a quarter turn about z. Near -x both parts
    // shrink towards zero, hence the fixed half turn above.
    return PhQuat(cross(kAxisX, direction), 1 + direction.x).unit();
}

void LowBuildContactAnchors(const PhMat34& pose0, const PhMat34& pose1, LowArray<LowContactAnchor>& anchors,
                            std::span<const LowContact> contacts, float separationOffset) {
    anchors.clear();
    for (const LowContact& contact : contacts) {
        refresh(anchors.emplace_back(pinToBodies(pose0, pose1, contact)), contact, {}, separationOffset);
    }
}

void LowUpdateContactAnchors(const PhMat34& pose0, const PhMat34& pose1, LowArray<LowContactAnchor>& anchors,
                             std::span<const LowContact> contacts, float matchDistance, float separationOffset) {
    auto expected = anchors.begin();  // Contacts mostly keep their order, so the match mostly follows the last one.
    const auto refreshMatch = [&](const LowContact& contact) {
        const LowContactAnchor now = pinToBodies(pose0, pose1, contact);
        const auto isMatch = [&](const LowContactAnchor& anchor) {
            // Keeps two contacts from claiming one anchor. Nothing here clears the flag, so an
            // anchor that enters with it set matches nothing and forces a rebuild.
            return !anchor.refreshed && isSamePlace(anchor, now, matchDistance);
        };
        auto match = std::find_if(expected, anchors.end(), isMatch);
        if (match == anchors.end()) {
            // Wraps round to the anchors skipped so far: with anchors A, B, C and contacts B, C,
            // A, the last is found here.
            match = std::find_if(anchors.begin(), expected, isMatch);
            if (match == expected) return false;
        }
        expected = match + 1;
        const PhVec3 slide = pose0.transform(match->localPoint[0]) - pose1.transform(match->localPoint[1]);
        refresh(*match, contact, slide, separationOffset);
        return true;
    };

    // Equal counts and one anchor per contact leave no stale anchor. A failure midway may leave
    // some refreshed, but the rebuild discards them all.
    if (anchors.size() != contacts.size() || !std::ranges::all_of(contacts, refreshMatch)) {
        LowBuildContactAnchors(pose0, pose1, anchors, contacts, separationOffset);
    }
}

}  // namespace ph
