#include "physics/dynamics/solver/blocks/SimPatchBlock.h"

#include <algorithm>

namespace ph {
namespace {

/// As `kSimYield`, for friction, which has many more ways to begin to swing.
constexpr float kFrictionYield = 0.2f;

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
    return rowCount * sizeof(Row) + kRowsPerAnchor * mostAnchors(runs) * sizeof(FrictionRow);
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
    const Float4 anchorShare = patches.gather([](const SimPatch& patch) { return patch.anchorCount == 2 ? 0.5f : 1; });
    staticFriction = patches.gather(&SimPatch::staticFriction) * anchorShare;
    dynamicFriction = patches.gather(&SimPatch::dynamicFriction) * anchorShare;
    slipped = Int4{};
    anchorCount = mostAnchors(runs);

    tangents = frictionTangents(patches.gather(&SimPatch::normal), motion.v0.linear - motion.v1.linear,
                                patches.gather(&SimPatch::contactDistance));
    const auto& [first, second] = tangents;
    auto row = frictionRows().begin();
    for (uint32_t i = 0; i < anchorCount; ++i) {
        const Int4 exists = patches.gather([i](const SimPatch& patch) { return i < patch.anchorCount; });
        const auto anchors = patches.follow([i](const SimPatch& patch) -> auto& { return patch.anchors[i]; });
        const Vec3x4 startImpulse = patches.gather([i](const SimPatch& patch) { return patch.startFriction[i]; });
        const Vec3x4 anchor1 = bodies1.transform(anchors.gather(&SimPatch::Anchor::in1));
        const Vec3x4 drift = anchor1 - bodies0.transform(anchors.gather(&SimPatch::Anchor::in0));
        // Both sides are pushed in the plane of anchor 1, so that friction makes no torque out of the overlap.
        const Vec3x4 arm0 = anchor1 - first * dot(drift, first) - second * dot(drift, second) - bodies0.position;
        const Vec3x4 arm1 = anchor1 - bodies1.position;
        for (const Vec3x4& tangent : tangents) {
            row->arms.set(bodies0, cross(arm0, tangent), bodies1, cross(arm1, tangent));
            const Float4 mobility =
                dot(tangent, tangent) * (bodies0.inverseMass + bodies1.inverseMass) + row->arms.responseTo(row->arms);
            row->effectiveMass = exists ? SimEffectiveMass(mobility) : Float4{};
            row->driftVelocity = -dot(drift, tangent) * context.errorRate();
            row->impulse = exists ? dot(startImpulse, tangent) * step.impulseScale : Float4{};
            row->total = Float4{};
            ++row;
        }
    }
}

inline void SimPatchBlock::applyFriction(const FrictionRow* rows, const std::array<Float4, 2>& impulses,
                                         SimLaneMotion& motion) const {
    for (uint32_t i = 0; i < kRowsPerAnchor; ++i) rows[i].arms.applyImpulse(impulses[i], motion);
    const Vec3x4 push = tangents[0] * impulses[0] + tangents[1] * impulses[1];
    motion.v0.linear += push * motion.inverseMass0;
    motion.v1.linear -= push * motion.inverseMass1;
}

[[gnu::flatten]] void SimPatchBlock::start() {
    SimLaneMotion motion = load();
    for (const SimNormalRows& rows : SimRowsOf(*this)) rows.start(motion);
    const std::span friction = frictionRows();
    for (uint32_t i = 0; i < friction.size(); i += kRowsPerAnchor) {
        applyFriction(&friction[i], {friction[i].impulse, friction[i + 1].impulse}, motion);
    }
    store(motion);
}

template <SimSolverPass pass>
inline void SimPatchBlock::solveFriction(SimLaneMotion& motion) {
    constexpr bool kRelaxes = pass == SimSolverPass::kRelaxing;
    constexpr float kKept = kRelaxes ? 1 : 1 - kFrictionYield;
    const Float4 normalImpulse = sumNormalImpulses();
    const Float4 staticLimit = staticFriction * normalImpulse;
    slipped = Int4{};
    const std::span friction = frictionRows();
    for (uint32_t i = 0; i < friction.size(); i += kRowsPerAnchor) {
        FrictionRow* rows = &friction[i];
        const Vec3x4 linearVelocity = motion.v0.linear - motion.v1.linear;
        std::array<Float4, kRowsPerAnchor> impulses;
        for (uint32_t t = 0; t < kRowsPerAnchor; ++t) {
            Float4 slip = dot(tangents[t], linearVelocity) + rows[t].arms.relativeVelocity(motion);
            if (!kRelaxes) slip += rows[t].driftVelocity;
            impulses[t] = rows[t].impulse * kKept - slip * rows[t].effectiveMass;
        }

        const Float4 squaredSize = impulses[0] * impulses[0] + impulses[1] * impulses[1];
        const Int4 slides = squaredSize > staticLimit * staticLimit;
        if (any(slides)) {
            const Float4 scale = slides ? dynamicFriction * normalImpulse / squareRoot(squaredSize) : splat(1);
            for (Float4& impulse : impulses) impulse *= scale;
            slipped |= slides;
        }
        std::array<Float4, kRowsPerAnchor> changes;
        for (uint32_t t = 0; t < kRowsPerAnchor; ++t) {
            changes[t] = impulses[t] - rows[t].impulse;
            rows[t].impulse = impulses[t];
            rows[t].total += kRelaxes ? changes[t] : impulses[t];
        }
        applyFriction(rows, changes, motion);
    }
}

// The normals come last, because bodies that slide a little are seen less than bodies that sink.
template <SimSolverPass pass>
[[gnu::flatten]] void SimPatchBlock::solve() {
    SimLaneMotion motion = load();
    solveFriction<pass>(motion);
    for (SimNormalRows& rows : SimRowsOf(*this)) rows.solve<pass>(motion);
    store(motion);
}

template void SimPatchBlock::solve<SimSolverPass::kCorrecting>();
template void SimPatchBlock::solve<SimSolverPass::kRelaxing>();

bool SimPatchBlock::isDeep() {
    return std::ranges::any_of(SimRowsOf(*this), &SimNormalRows::isDeep);
}

void SimPatchBlock::forgetImpulses() {
    for (SimNormalRows& rows : SimRowsOf(*this)) {
        for (int i = 0; i < rows.count; ++i) rows.points[i].impulse = Float4{};
    }
}

[[gnu::flatten]] void SimPatchBlock::part() {
    SimLaneMotion motion = load();
    for (SimNormalRows& rows : SimRowsOf(*this)) rows.part(motion);
    store(motion);
}

inline Float4 SimPatchBlock::sumNormalImpulses() {
    Float4 sum{};
    for (const SimNormalRows& rows : SimRowsOf(*this)) {
        for (const auto& point : std::span(rows.points).first(rows.count)) sum += point.impulse;
    }
    return sum;
}

float SimPatchBlock::handOut(int lane) {
    const auto& patch = static_cast<const SimPatch&>(runs[lane]);
    *patch.slipped |= slipped[lane] != 0;
    float sum = 0;
    for (uint32_t index = 0; index < patch.rowCount; ++index) {
        const SimPatchGroup& group = SimRowsOf(patch)[index];
        const SimNormalRows& rows = SimRowsOf(*this)[index];
        for (int i = 0; i < group.count; ++i) (*group.impulses)[i] = rows.points[i].total[lane];
        for (int i = 0; i < group.count; ++i) sum += rows.points[i].total[lane];
    }
    const std::span friction = frictionRows();
    for (uint32_t i = 0; i < patch.anchorCount; ++i) {
        const FrictionRow* rows = &friction[kRowsPerAnchor * i];
        (*patch.friction)[i] =
            tangents[0].get(lane) * rows[0].total[lane] + tangents[1].get(lane) * rows[1].total[lane];
    }
    return sum;
}

}  // namespace ph
