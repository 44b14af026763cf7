#pragma once

#include <optional>

#include "physics/foundation/math/Primitives.h"
#include "physics/scene/actors/Body.h"
#include "physics/scene/joints/JointRow.h"

namespace ph {

/// A point that one side of a joint carries, and planes on the other side that it must stay in front of. Input and
/// output are in world space, by the bodies' published poses.
class LimitPlanes {
public:
    struct Plane {
        PhPlane plane;
        float restitution;
    };

    /// `jointBodies` is read whenever it is needed.
    explicit LimitPlanes(const BodyPair& jointBodies) : bodies(jointBodies) {}

    /// Removes all planes.
    void setPoint(const PhVec3& point, int side);
    PhVec3 getPoint(PoseView view = PoseView::kPublished) const;
    int getPointSide() const { return pointSide; }

    void add(const PhVec3& normal, const PhVec3& pointInPlane, float restitution);
    void purge();

    size_t size() const { return planes.size(); }
    /// The newest is 0.
    Plane operator[](size_t index) const;

    void resetIterator() { remaining = size(); }
    bool hasMore() const { return remaining != 0; }
    /// Nothing, after a report, beyond the last.
    std::optional<Plane> next();

    /// Gives a row to each plane that the point is behind.
    void updateRows(Scene& scene, float maxForce);
    void releaseRows();
    /// The load of the first row that has reached `maxForce`.
    std::optional<float> findOverload(float maxForce) const;

private:
    struct LimitPlane : Plane {
        JointRow row;
    };

    Body* pointBody() const { return bodies[pointSide]; }
    Body* planeBody() const { return bodies[1 - pointSide]; }
    PhPlane inWorld(const LimitPlane& limit, PoseView view) const;

    static constexpr PhMemoryTag kMemoryTag{30};

    const BodyPair& bodies;
    PhArray<LimitPlane, kMemoryTag> planes;  ///< In the frame of their actor, as the point is in that of its own.
    PhVec3 limitPoint;
    int pointSide = 1;
    size_t remaining = 0;  ///< For the iterator.
};

}  // namespace ph
