#pragma once

#include <vector>

#include "physics/collision/LowContactCache.h"
#include "physics/collision/LowContactMethod.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {

struct Recorder : LowContactCallback {
    void addContact(const LowContact& contact) override { contacts.push_back(contact); }

    std::vector<PhVec3> points() const {
        std::vector<PhVec3> all;
        for (const LowContact& contact : contacts) all.push_back(contact.point);
        return all;
    }

    LowContact deepestContact() const { return std::ranges::min(contacts, {}, &LowContact::separation); }
    float deepest() const { return deepestContact().separation; }

    std::vector<LowContact> contacts;
};

/// Runs the table's method as a contact manager does: the contacts come out for the order given, and the caches last
/// from call to call.
struct Pair {
    Recorder collide(const PhMat34& poseA, const PhMat34& poseB = {}) {
        Recorder recorder;
        const auto [method, swapped] = LowSelectContactMethod(a.type, b.type);
        const bool touching = swapped ? method(b, a, {poseB}, {poseA}, recorder, {threadCache, pairCache})
                                      : method(a, b, {poseA}, {poseB}, recorder, {threadCache, pairCache});
        EXPECT_EQ(touching, !recorder.contacts.empty());
        for (LowContact& contact : recorder.contacts) contact = swapped ? contact.swapped() : contact;
        return recorder;
    }

    /// The same for a pair that has just been made.
    Recorder collideAfresh(const PhMat34& poseA, const PhMat34& poseB = {}) {
        pairCache = {};
        return collide(poseA, poseB);
    }

    LowGeometry a;
    LowGeometry b;
    LowContactCache threadCache{};
    LowPairCache pairCache{};
};

inline PhMat33 turn(const PhVec3& axis, float degrees) {
    return PhMat33(PhQuat::fromAxisAngle(axis, degrees * kPi / 180));
}

}  // namespace ph::test
