#include "physics/dynamics/solver/blocks/SimPatchBlock.h"

#include <algorithm>

#include "physics/foundation/VectorCode.h"

namespace ph {
namespace {

/// How far the surfaces of a patch can be apart from where they held, for each unit of the depth at which bodies rest.
constexpr float kHeldDrift = 0.7f;
/// The same for a patch that bears a load: as far as friction can undo in so many steps.
constexpr float kUndoingSteps = 2;
/// The least load that counts, for each unit of the depth at which bodies rest.
constexpr float kBearingLoad = 1e-6f;
/// The least distance of two anchors, for each unit of the depth at which bodies rest. Closer ones are one.
constexpr float kLeastSpan = 1e-3f;
/// By how much friction holds back where its rows overlap by more than one row. With a half it would just not tremble.
constexpr float kRestraint = 0.75f;

uint32_t countFrictionRows(const Lanes<SimRun>& runs) {
    const uint32_t anchorCount =
        runs.largest([](const SimRun& run) { return static_cast<const SimPatch&>(run).anchorCount; });
    return anchorCount == 0 ? 0 : 1 + anchorCount;
}

Lanes<SimPatchGroup> groupsAt(const Lanes<SimPatch>& patches, uint32_t index) {
    static constexpr SimPatchGroup kPadding{};
    return patches.follow([index](const SimPatch& patch) -> auto& {
        return index < patch.rowCount ? SimRowsOf(patch)[index] : kPadding;
    });
}

/// While the bodies slide, the first tangent follows the motion, so that friction opposes it squarely. Which speed is
/// fast depends on the size of the world, as does the depth at which the bodies rest.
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
    return rowCount * sizeof(Row) + countFrictionRows(runs) * sizeof(FrictionRow);
}

PH_VECTOR_CODE void SimPatchBlock::build(const SimBlockContext& context) {
    const SimLaneMotion motion = load();
    const Lanes<SimPatch> patches = runsAs<SimPatch>();
    const auto firstPoint = [](const SimPatchGroup& group) { return group.points[0]; };
    SimLoadCenter loadCenter{.origin = groupsAt(patches, 0).gather(firstPoint)};
    for (uint32_t i = 0; i < rowCount; ++i) {
        SimRowsOf(*this)[i].build(patches, groupsAt(patches, i), context, motion, loadCenter);
    }
    buildFriction(context, motion, loadCenter);
}

inline void SimPatchBlock::buildFriction(const SimBlockContext& context, const SimLaneMotion& motion,
                                         const SimLoadCenter& loadCenter) {
    const auto& [bodies0, bodies1, step] = context;
    const Lanes<SimPatch> patches = runsAs<SimPatch>();
    slipped = Int4{};
    frictionRowCount = countFrictionRows(runs);
    if (frictionRowCount == 0) return;

    dynamicFriction = patches.gather(&SimPatch::dynamicFriction);
    staticFriction = maximum(patches.gather(&SimPatch::staticFriction), dynamicFriction);
    const Int4 exists = patches.gather([](const SimPatch& patch) { return patch.anchorCount != 0; });
    const Vec3x4 normal = select(exists, patches.gather(&SimPatch::normal), Vec3x4{});
    const Vec3x4 center = loadCenter.get();
    const Float4 contactDistance = patches.gather(&SimPatch::contactDistance);

    std::array<Vec3x4, 2> anchors;
    std::array<Vec3x4, 2> drifts;
    const std::span<FrictionRow> rows = frictionRows();
    for (size_t i = 0; i + 1 < rows.size(); ++i) {
        const auto places = patches.follow([i](const SimPatch& patch) -> auto& { return patch.anchors[i]; });
        anchors[i] = bodies1.transform(places.gather(&SimPatch::Anchor::in1));
        drifts[i] = anchors[i] - bodies0.transform(places.gather(&SimPatch::Anchor::in0));
    }
    Vec3x4 drift = drifts[0];
    Float4 twist{};  // At the distance of the anchors from their middle.
    if (rows.size() == 3) {
        const Vec3x4 span = anchors[1] - anchors[0];
        const Float4 distance = squareRoot(dot(span, span));
        const Float4 length = distance > contactDistance * kLeastSpan ? distance : Float4{};
        const Float4 turn = length > 0 ? dot(cross(normal, span), drifts[1] - drifts[0]) / (length * length) : Float4{};
        drift += cross(normal, center - anchors[0]) * turn;

        twist = turn * length * 0.5f;
        const Vec3x4 axis = normal * (length * 0.5f);
        rows[2].tangent = Vec3x4{};
        rows[2].arms.set(bodies0, axis, bodies1, axis);
        rows[2].effectiveMass = SimEffectiveMass(rows[2].arms.responseTo(rows[2].arms));
        rows[2].biasVelocity = -twist * step.inverseDt;
        rows[2].impulse = Float4{};
    }
    const Vec3x4 arm0 = center - bodies0.position;
    const Vec3x4 arm1 = center + groupsAt(patches, 0).gather(&SimPatchGroup::gap) - bodies1.position;
    const auto tangents = frictionTangents(normal, motion.v0.linear - motion.v1.linear, contactDistance);
    for (size_t i = 0; i < tangents.size(); ++i) {
        const Vec3x4 tangent = select(exists, tangents[i], Vec3x4{});
        rows[i].tangent = tangent;
        rows[i].arms.set(bodies0, cross(arm0, tangent), bodies1, cross(arm1, tangent));
        rows[i].effectiveMass = SimEffectiveMass(dot(tangent, tangent) * (bodies0.inverseMass + bodies1.inverseMass) +
                                                 rows[i].arms.responseTo(rows[i].arms));
        rows[i].biasVelocity = -dot(drift, tangent) * step.inverseDt;
        rows[i].impulse = Float4{};
    }

    // All rows push at once. Under a load at a corner, as that of a body that cannot tip, each turns the body, and
    // together they would turn it to and fro, ever more.
    const Float4 mobility = rows[0].effectiveMass != 0 ? 1 / rows[0].effectiveMass : Float4{};
    std::array<Float4, 3> overlaps{};
    for (size_t i = 1; i < rows.size(); ++i) {
        for (size_t other = 0; other < i; ++other) {
            const Float4 overlap = absolute(rows[i].arms.responseTo(rows[other].arms)) *
                                   squareRoot(rows[i].effectiveMass * rows[other].effectiveMass);
            overlaps[i] += overlap;
            overlaps[other] += overlap;
        }
    }
    for (size_t i = 0; i < rows.size(); ++i) {
        rows[i].effectiveMass *= 1 / (1 + maximum(Float4{}, overlaps[i] - 1) * kRestraint);
    }

    // A body that has come farther than friction can undo at once has slid, however gently. It must not be drawn back
    // when it is let go. But one that trembles may lose its load for a step, and is still held where it was.
    const Float4 undoneDrift = staticFriction * loadCenter.load * mobility * (kUndoingSteps * step.dt);
    const Float4 heldDrift = contactDistance * kHeldDrift;
    const Int4 isLoaded = loadCenter.load > contactDistance * kBearingLoad;
    const Float4 mostDrift = isLoaded ? minimum(heldDrift, undoneDrift) : heldDrift;
    slipped = exists & (dot(drift, drift) + twist * twist > mostDrift * mostDrift);
}

PH_VECTOR_CODE void SimPatchBlock::start() {
    SimLaneMotion motion = load();
    for (const SimNormalRows& rows : SimRowsOf(*this)) rows.start(motion);
    store(motion);
}

inline void SimPatchBlock::solveFriction(SimSolverPass pass, SimLaneMotion& motion) {
    normalImpulse = Float4{};
    for (const SimNormalRows& rows : SimRowsOf(*this)) {
        for (const auto& point : std::span(rows.points).first(rows.count)) normalImpulse += point.impulse;
    }
    const std::span<FrictionRow> rows = frictionRows();
    if (rows.empty()) return;

    const Vec3x4 linearVelocity = motion.v0.linear - motion.v1.linear;
    std::array<Float4, 3> holding{};  // What would stop the surfaces.
    std::array<Float4, 3> pushes{};   // What would also undo their drift.
    for (size_t i = 0; i < rows.size(); ++i) {
        const FrictionRow& row = rows[i];
        const Float4 speed = dot(row.tangent, linearVelocity) + row.arms.relativeVelocity(motion);
        holding[i] = row.impulse - speed * row.effectiveMass;
        pushes[i] = pass >= SimSolverPass::kConclude ? holding[i] : holding[i] - row.biasVelocity * row.effectiveMass;
    }
    const Float4 staticLimit = staticFriction * normalImpulse;
    const Float4 slidingLimit = dynamicFriction * normalImpulse;
    // The impulses against sliding and against turning are parts of one friction.
    const SimFrictionLimit limit(SimSquaredLength(holding), staticLimit, slidingLimit);
    const Float4 squaredPush = SimSquaredLength(pushes);
    const Int4 isTooMuch = squaredPush > limit.impulse * limit.impulse;
    if (any(isTooMuch)) {
        const Float4 scale = isTooMuch ? limit.impulse / squareRoot(squaredPush) : splat(1);
        for (Float4& push : pushes) push *= scale;
    }
    if (any(limit.slides)) slide(limit, holding, pushes);
    if (pass >= SimSolverPass::kFinal) slipped |= limit.slides & (normalImpulse > 0);

    if (pass == SimSolverPass::kYield) {
        const Int4 canBothMove = (motion.inverseMass0 > 0) & (motion.inverseMass1 > 0);
        for (size_t i = 0; i < rows.size(); ++i) pushes[i] = canBothMove ? pushes[i] : rows[i].impulse;
    }

    std::array<Float4, 3> changes{};
    for (size_t i = 0; i < rows.size(); ++i) {
        changes[i] = pushes[i] - rows[i].impulse;
        rows[i].impulse = pushes[i];
        rows[i].arms.applyImpulse(changes[i], motion);
    }
    const Vec3x4 push = rows[0].tangent * changes[0] + rows[1].tangent * changes[1];
    motion.v0.linear += push * motion.inverseMass0;
    motion.v1.linear -= push * motion.inverseMass1;
}

/// A patch that slides is pushed right against the motion that is left to it, however much harder it is to move one way
/// than the other, or to turn.
inline void SimPatchBlock::slide(const SimFrictionLimit& limit, const std::array<Float4, 3>& holding,
                                 std::array<Float4, 3>& pushes) {
    const std::span<const FrictionRow> rows = frictionRows();
    Float4 largestMass{};
    for (const FrictionRow& row : rows) largestMass = maximum(largestMass, row.effectiveMass);
    // A patch that only just slides is pushed as if it held. The faster it slides, the more does its motion count.
    const Float4 excess = squareRoot(SimSquaredLength(holding)) - limit.impulse;
    const Float4 common = largestMass * limit.impulse / excess;
    std::array<Float4, 3> shares{};
    for (size_t i = 0; i < rows.size(); ++i) {
        const Float4 mass = rows[i].effectiveMass;
        shares[i] = mass != 0 ? holding[i] / (mass + common) : Float4{};
    }
    const Float4 scale = limit.impulse / squareRoot(SimSquaredLength(shares));
    for (size_t i = 0; i < rows.size(); ++i) pushes[i] = limit.slides ? shares[i] * scale : pushes[i];
}

PH_VECTOR_CODE void SimPatchBlock::solve(SimSolverPass pass) {
    SimLaneMotion motion = load();
    for (SimNormalRows& rows : SimRowsOf(*this)) rows.solve(pass, motion);
    if (pass != SimSolverPass::kBear) solveFriction(pass, motion);
    store(motion);
}

float SimPatchBlock::handOut(int lane) {
    const auto& patch = static_cast<const SimPatch&>(runs[lane]);
    if (slipped[lane] != 0) *patch.slipped = true;
    for (uint32_t index = 0; index < patch.rowCount; ++index) {
        const SimPatchGroup& group = SimRowsOf(patch)[index];
        const SimNormalRows& rows = SimRowsOf(*this)[index];
        for (int i = 0; i < group.count; ++i) (*group.impulses)[i] = rows.points[i].impulse[lane];
    }
    if (patch.friction) {
        *patch.friction = {};
        for (const FrictionRow& row : frictionRows()) *patch.friction += row.tangent.get(lane) * row.impulse[lane];
    }
    return normalImpulse[lane];
}

}  // namespace ph
