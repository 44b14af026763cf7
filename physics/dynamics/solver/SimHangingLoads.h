#pragma once

#include <utility>

#include "physics/dynamics/solver/SimSolverBody.h"
#include "physics/foundation/LowMemory.h"
#include "physics/foundation/math/Float4.h"

namespace ph {

/// The bodies that joints tie to one, as points that turn along with it.
///
/// What counts is their inertia about their common centre, or about what cannot be moved. About any other point the
/// body may as well turn itself, as a gate does between two heavy posts.
struct SimHangingLoad {
    float mass = 0;
    bool isFixed = false;  ///< Whether one of them cannot be moved.
    Vec3x4 centres{};      ///< In the frame of the body. Lane k is for turns about its axis k.
    Float4 inertia{};      ///< About each axis.

    /// About `hinge`, if it is not zero, no more than the anchor turns along.
    void add(float inverseMass, const PhVec3& anchor, const PhVec3& anchorToLoad, const PhVec3& hinge) {
        const Float4 held = 1 - toFloat4(hinge) * toFloat4(hinge);
        const Vec3x4 point{anchor.x + held * anchorToLoad.x, anchor.y + held * anchorToLoad.y,
                           anchor.z + held * anchorToLoad.z};
        const Vec3x4 way = point - centres;
        const Float4 squares =
            way.x * way.x * Float4{0, 1, 1} + way.y * way.y * Float4{1, 0, 1} + way.z * way.z * Float4{1, 1, 0};
        if (inverseMass == 0) {
            if (std::exchange(isFixed, true)) return;
            centres = point;
            inertia += squares * mass;
        } else if (isFixed) {
            inertia += squares / inverseMass;
        } else {
            const float share = 1 / (1 + mass * inverseMass);
            centres += way * splat(share);
            inertia += squares * (mass * share);
            mass += 1 / inverseMass;
        }
    }
};

/// Those of all bodies of a batch. Few batches have joints, so the bodies themselves are kept small.
class SimHangingLoads {
public:
    /// `first` is that of the batch, whose bodies lie in a row.
    void clear(const SimSolverBody* first) {
        firstBody = first;
        loads.clear();
    }
    SimHangingLoad& operator[](const SimSolverBody& body) {
        const auto index = static_cast<size_t>(&body - firstBody);
        if (index >= loads.size()) loads.resize(index + 1);
        return loads[index];
    }

private:
    const SimSolverBody* firstBody = nullptr;
    LowArray<SimHangingLoad> loads;
};

}  // namespace ph
