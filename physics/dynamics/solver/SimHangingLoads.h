#pragma once

#include "physics/dynamics/solver/SimSolverBody.h"
#include "physics/foundation/LowMemory.h"
#include "physics/foundation/math/Float4.h"

namespace ph {

/// The bodies that joints tie to one, as points that turn along with it.
///
/// What counts is their inertia about their common centre. About any other point the body may as well turn itself, as a
/// gate does between two heavy posts. So a single one does not count, nor does what bears an axle about that axle.
struct SimHangingLoad {
    float mass = 0;
    Vec3x4 centres{};  ///< In the frame of the body. Lane k is for turns about its axis k.
    Float4 inertia{};  ///< About each axis.

    /// About `hinge`, if it is not zero, no more than the anchor turns along.
    void add(float loadMass, const PhVec3& anchor, const PhVec3& anchorToLoad, const PhVec3& hinge) {
        mass += loadMass;
        const float share = loadMass / mass;
        const Float4 held = 1 - toFloat4(hinge) * toFloat4(hinge);
        const Vec3x4 point{anchor.x + held * anchorToLoad.x, anchor.y + held * anchorToLoad.y,
                           anchor.z + held * anchorToLoad.z};
        const Vec3x4 way = point - centres;
        centres += way * splat(share);
        const Float4 squares =
            way.x * way.x * Float4{0, 1, 1} + way.y * way.y * Float4{1, 0, 1} + way.z * way.z * Float4{1, 1, 0};
        inertia += squares * (loadMass * (1 - share));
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
