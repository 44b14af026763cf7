#include "physics/dynamics/solver/blocks/SimPatchBlock.h"

#include <algorithm>

namespace ph {
namespace {

uint32_t mostAnchors(const Lanes<SimRun>& runs) {
    return runs.largest([](const SimRun& run) { return static_cast<const SimPatch&>(run).anchorCount; });
}

Lanes<SimPatchGroup> groupsAt(const Lanes<SimPatch>& patches, uint32_t index) {
    static constexpr SimPatchGroup kPadding{};
    return patches.follow([index](const SimPatch& patch) -> auto& {
        return index < patch.rowCount ? SimRowsOf(patch)[index] : kPadding;
    });
}

/// While the bodies slide, the first tangent follows the motion, so that friction opposes it squarely. What is fast
/// depends on the size of the world, as does the depth at which the bodies rest.
std::array<Vec3x4, 2> frictionTangents(const Vec3x4& normal, const Vec3x4& velocity, Float4 contactDistance) {
    constexpr float kDepthsPerSecond = 6.3f;
    constexpr float kSqrtHalf = 0.70710677f;
    const Vec3x4 sliding = velocity - normal * dot(velocity, normal);
    const Float4 slow = contactDistance * kDepthsPerSecond;
    const Vec3x4 atRest =
        select(absolute(normal.z) > kSqrtHalf, {Float4{}, -normal.z, normal.y}, {-normal.y, normal.x, Float4{}});
    const Vec3x4 along = select(dot(sliding, sliding) > slow * slow, sliding, atRest);
    const Float4 length = squareRoot(dot(along, along));
    const Vec3x4 first = along * (length != 0 ? 1 / length : Float4{});
    return {first, cross(normal, first)};
}

}  // namespace

size_t SimPatchBlock::rowBytes(const Lanes<SimRun>& runs, uint32_t rowCount) {
    return rowCount * sizeof(Row) + mostAnchors(runs) * sizeof(FrictionAnchor);
}

[[gnu::flatten]] void SimPatchBlock::build(const SimBlockContext& context) {
    const SimLaneMotion motion = load();
    const Lanes<SimPatch> patches = runsAs<SimPatch>();
    for (uint32_t i = 0; i < rowCount; ++i) SimRowsOf(*this)[i].build(patches, groupsAt(patches, i), context, motion);
    buildFriction(context, motion);
}

inline void SimPatchBlock::buildFriction(const SimBlockContext& context, const SimLaneMotion& motion) {
    const auto& [bodies0, bodies1, step] = context;
    const Lanes<SimPatch> patches = runsAs<SimPatch>();
    dynamicFriction = patches.gather(&SimPatch::dynamicFriction);
    staticFriction = maximum(patches.gather(&SimPatch::staticFriction), dynamicFriction);
    anchorShare = patches.gather([](const SimPatch& patch) { return 1.0f / std::max(patch.anchorCount, 1u); });
    slipped = Int4{};
    anchorCount = mostAnchors(runs);

    const auto [first, second] =
        frictionTangents(patches.gather(&SimPatch::normal), motion.v0.linear - motion.v1.linear,
                         patches.gather(&SimPatch::contactDistance));
    for (uint32_t i = 0; i < anchorCount; ++i) {
        const Int4 exists = patches.gather([i](const SimPatch& patch) { return i < patch.anchorCount; });
        const auto anchors = patches.follow([i](const SimPatch& patch) -> auto& { return patch.anchors[i]; });
        const Vec3x4 anchor1 = bodies1.transform(anchors.gather(&SimPatch::Anchor::in1));
        const Vec3x4 drift = anchor1 - bodies0.transform(anchors.gather(&SimPatch::Anchor::in0));
        // Both sides are pushed in the plane of anchor 1, so that friction makes no torque out of the overlap.
        const Vec3x4 arm0 = anchor1 - first * dot(drift, first) - second * dot(drift, second) - bodies0.position;
        const Vec3x4 arm1 = anchor1 - bodies1.position;
        FrictionAnchor& friction = frictionAnchors()[i];
        friction.strength = Float4{};
        auto row = friction.rows.begin();
        for (const Vec3x4* tangent : {&first, &second}) {
            row->axis.setLinear(select(exists, *tangent, Vec3x4{}), bodies0, arm0, bodies1, arm1);
            row->biasVelocity = -dot(drift, *tangent) * step.inverseDt;
            row->impulse = Float4{};
            ++row;
        }
    }
}

[[gnu::flatten]] void SimPatchBlock::start() {
    SimLaneMotion motion = load();
    for (const SimNormalRows& rows : SimRowsOf(*this)) rows.start(motion);
    store(motion);
}

inline void SimPatchBlock::solveFriction(SimSolverPass pass, SimLaneMotion& motion) {
    normalImpulse = Float4{};
    for (const SimNormalRows& rows : SimRowsOf(*this)) {
        for (const auto& point : std::span(rows.points).first(rows.count)) normalImpulse += point.impulse;
    }
    const Float4 staticLimit = staticFriction * normalImpulse;
    const Float4 slidingLimit = dynamicFriction * normalImpulse * anchorShare;
    const std::span<FrictionAnchor> anchors = frictionAnchors();
    for (size_t i = 0; i < anchors.size(); ++i) {
        auto& [rows, strength] = anchors[i];
        std::array<Float4, 2> holding;  // What would stop the anchor.
        std::array<Float4, 2> wanted;   // What would also undo its drift.
        for (size_t k = 0; k < rows.size(); ++k) {
            const auto& [axis, biasVelocity, impulse] = rows[k];
            holding[k] = impulse - axis.relativeVelocity(motion) * axis.effectiveMass;
            wanted[k] = pass >= SimSolverPass::kConclude ? holding[k] : holding[k] - biasVelocity * axis.effectiveMass;
        }
        // The anchors have one load. While they hold, either may bear what the other leaves; then each bears its share.
        const Float4 left = anchorCount == 2 ? staticLimit - anchors[i ^ 1].strength : staticLimit;
        const SimFrictionLimit limit(SimSquaredLength(holding), left, slidingLimit);
        // What slides is pushed right against its motion, however much harder it is to move one way than the other.
        const std::array pushes{limit.slides ? holding[0] * rows[1].axis.effectiveMass : wanted[0],
                                limit.slides ? holding[1] * rows[0].axis.effectiveMass : wanted[1]};
        const Float4 length = squareRoot(SimSquaredLength(pushes));
        const Float4 scale = limit.slides | (length > limit.impulse) ? limit.impulse / length : splat(1);
        slipped |= limit.slides & (normalImpulse > 0);
        strength = length * scale;
        for (size_t k = 0; k < rows.size(); ++k) {
            const Float4 limited = pushes[k] * scale;
            rows[k].axis.applyImpulse(limited - rows[k].impulse, motion);
            rows[k].impulse = limited;
        }
    }
}

[[gnu::flatten]] void SimPatchBlock::solve(SimSolverPass pass) {
    SimLaneMotion motion = load();
    for (SimNormalRows& rows : SimRowsOf(*this)) rows.solve(pass, motion);
    if (pass != SimSolverPass::kEarly) solveFriction(pass, motion);
    store(motion);
}

float SimPatchBlock::handOut(int lane) {
    const auto& patch = static_cast<const SimPatch&>(runs[lane]);
    *patch.slipped |= slipped[lane] != 0;
    for (uint32_t index = 0; index < patch.rowCount; ++index) {
        const SimPatchGroup& group = SimRowsOf(patch)[index];
        const SimNormalRows& rows = SimRowsOf(*this)[index];
        for (int i = 0; i < group.count; ++i) (*group.impulses)[i] = rows.points[i].impulse[lane];
    }
    if (patch.friction) {
        *patch.friction = {};
        for (const FrictionAnchor& anchor : frictionAnchors()) {
            for (const auto& row : anchor.rows) *patch.friction += row.axis.linear0.get(lane) * row.impulse[lane];
        }
    }
    return normalImpulse[lane];
}

}  // namespace ph
