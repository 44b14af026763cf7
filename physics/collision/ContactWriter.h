#pragma once

#include <span>

#include "physics/collision/LowContactMethod.h"
#include "physics/foundation/math/Primitives.h"

namespace ph {

/// Takes contacts that were worked out in the frame of one of the shapes, and reports them in the world.
class ContactWriter {
public:
    ContactWriter(LowContactCallback& target, const PhMat34& localToWorld) : callback(target), frame(localToWorld) {}

    /// `triangle` is the feature of the second shape.
    void add(const PhVec3& point, const PhVec3& normal, float separation, uint32_t triangle = 0) {
        callback.addContact({frame.transform(point), frame.rotate(normal), separation, 0, triangle});
        written = true;
    }

    /// The contact of a ball, or of the cap of a capsule, whose centre is `gap` outside the second shape. It lies on
    /// the ball: at the ground, into which the ball has sunk by its skin, a small one would not roll.
    void addRound(const PhSphere& ball, const PhVec3& normal, float gap, uint32_t triangle = 0) {
        add(ball.center - normal * ball.radius, normal, gap - ball.radius, triangle);
    }

    /// A solid on a ball that is much larger than itself would rock its way into it on one contact alone. So each of
    /// its corners in the ball gets one, too. But a large ball that rolls over small tiles is not to mind them.
    void addCornersInBall(const PhSphere& ball, std::span<const PhVec3> corners, float reach,
                          const LowContactMethodContext& context) {
        constexpr float kMuchLarger = 4;
        if (ball.radius < kMuchLarger * reach) return;
        const float leastDepth = context.settling.isZero() ? context.restDepth : 0;
        for (const PhVec3& corner : corners) {
            PhVec3 normal = ball.center - corner;
            const float gap = normal.unitize();
            if (gap > 0 && gap < ball.radius - leastDepth) addRound(ball, normal, gap);
        }
    }

    bool wroteAny() const { return written; }

private:
    LowContactCallback& callback;
    const PhMat34 frame;
    bool written = false;
};

}  // namespace ph
