#pragma once

#include <algorithm>
#include <utility>

#include "physics/dynamics/bodies/SimBodyAtom.h"
#include "physics/dynamics/solver/SimSolverBody.h"
#include "physics/foundation/LowMemory.h"
#include "physics/foundation/math/Float4.h"

namespace ph {

/// The bodies that joints tie to one, as points that move while it turns.
///
/// Only their inertia about their common centre counts, or about a body that cannot be moved. About any other point the
/// body may as well turn itself, as a gate does between two heavy posts.
struct SimHangingLoad {
    float mass = 0;
    bool isFixed = false;  ///< Whether one of them cannot be moved.
    bool isLoose = false;  ///< Whether one of them turns freely about several axes.
    Vec3x4 ways{};         ///< How their centre moves while the body turns. Lane k is for its axis k.
    Float4 inertia{};      ///< About each axis.
    Float4 products{};     ///< Lane k is for axis k and the next one.
    PhVec3 axle;           ///< The hinge to the heaviest of them that has one.
    float inverseMassAtAxle = kMaxFloat;
    float axleOffsetSquared = 0;  ///< From the body's centre of mass.
    float heaviest = 0;           ///< The mass of one.
    float others = 0;             ///< That of all but the heaviest.

    /// `hinge` is the only axis about which the load does not turn along; zero for none.
    void add(float inverseMass, const PhVec3& anchor, const PhVec3& anchorToLoad, const PhVec3& hinge) {
        const PhVec3 point = anchor + anchorToLoad;
        Vec3x4 way{{0, point.z, -point.y}, {-point.z, 0, point.x}, {point.y, -point.x, 0}};
        if (!hinge.isZero()) {
            const PhVec3 spared = cross(hinge, anchorToLoad);
            const Float4 shares = toFloat4(hinge);
            way -= {shares * spared.x, shares * spared.y, shares * spared.z};
            if (inverseMass < inverseMassAtAxle) {
                inverseMassAtAxle = inverseMass;
                axle = hinge;
                axleOffsetSquared = cross(hinge, anchor).lengthSquared();
            }
        }
        if (isEmpty()) {
            ways = way;
            isFixed = inverseMass == 0;
            mass = isFixed ? 0 : 1 / inverseMass;
            return;
        }
        const Vec3x4 change = way - ways;
        if (inverseMass == 0) {
            if (std::exchange(isFixed, true)) return;
            ways = way;
            addInertia(change, mass);
        } else if (isFixed) {
            addInertia(change, 1 / inverseMass);
        } else {
            const float share = 1 / (1 + mass * inverseMass);
            ways += change * splat(share);
            addInertia(change, mass * share);
            mass += 1 / inverseMass;
        }
    }

    /// For a load that turns along, by its inertia about itself.
    void addTurned(const PhMat34& body, const SimBodyAtom& load, const PhVec3& hinge) {
        for (int i = 0; i < 3; ++i) {
            const float inverse = load.inverseMass.inertia[i];
            if (inverse == 0) continue;
            const PhVec3 axis = body.inverseRotate(load.getFrame().rotate(PhVec3::unitAxis(i)));
            const Float4 share = toFloat4(axis - hinge * dot(hinge, axis));
            inertia += share * share / inverse;
            products += share * yzx(share) / inverse;
        }
    }

    void addMass(float loadMass) {
        others += std::min(loadMass, heaviest);
        heaviest = std::max(loadMass, heaviest);
    }

    bool isEmpty() const { return mass == 0 && !isFixed; }

    float inertiaAboutAxle() const {
        const Float4 along = toFloat4(axle);
        return sum3(along * (along * inertia + 2 * yzx(along) * products));
    }

private:
    void addInertia(const Vec3x4& change, float factor) {
        const Vec3x4 next{yzx(change.x), yzx(change.y), yzx(change.z)};
        inertia += dot(change, change) * splat(factor);
        products += dot(change, next) * splat(factor);
    }
};

/// Those of all bodies of a batch that have any.
class SimHangingLoads {
public:
    void clear() { loads.clear(); }

    /// A reference holds until another body's is asked for.
    SimHangingLoad& operator[](SimSolverBody& body) {
        if (body.hangingLoad == 0) {
            loads.emplace_back();
            body.hangingLoad = static_cast<uint32_t>(loads.size());
        }
        return loads[body.hangingLoad - 1];
    }

private:
    LowArray<SimHangingLoad> loads;
};

}  // namespace ph
