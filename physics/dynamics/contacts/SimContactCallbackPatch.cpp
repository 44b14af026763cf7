/*
 * Gathers contacts into groups of nearly equal normal, and groups into patches that outlive a
 * generation. `beginContacts` saves the solved impulses before the groups go, the `addContact`
 * calls refill them, and `endContacts` matches them to the surviving patches and hands the
 * impulses on as a warm start. `buildRows` then gives the solver pointers into both arrays, so
 * neither may change until the solve is done. Patches refer to groups by index, chained through
 * `next`, and these indices hold for one generation only.
 */
#include "physics/dynamics/contacts/SimContactCallbackPatch.h"

#include <algorithm>
#include <bit>
#include <cfloat>
#include <utility>

#include "physics/collision/LowContactAnchor.h"
#include "physics/dynamics/contacts/SimContactManager.h"
#include "physics/dynamics/solver/SimLoadBearing.h"
#include "physics/dynamics/solver/blocks/SimBlock.h"
#include "physics/foundation/LowPrefetch.h"
#include "physics/foundation/VectorCode.h"
#include "physics/foundation/containers/SwapRemove.h"

namespace ph {
namespace {

/// By how much the depth of a held body may change in a step, for each unit of the depth that is noticeable.
constexpr float kHeldShare = 0.15f;
/// Cosine of the angle, about 2.6 degrees, within which two normals count as one.
constexpr float kSameNormal = 0.999f;
/// The same for how far a normal can turn in a step, about 25 degrees.
constexpr float kRolledNormal = 0.9f;

/// Picks two points that lie far apart, in one pass.
struct AnchorCandidates {
    std::array<PhVec3, 2> points;
    uint32_t count = 0;
    float spanSquared = 0;

    // Replaces whichever end gives a longer span. After 0 and 1 on a line, 3 replaces the 1; then
    // -2 is nearer than 3 to point 0 but 5 away from the other, so it replaces the 0.
    void offer(const PhVec3& point) {
        if (count < points.size()) {
            points[count++] = point;
        } else if (distanceSquared(point, points[0]) > spanSquared) {
            points[1] = point;
        } else if (distanceSquared(point, points[1]) > spanSquared) {
            points[0] = point;
        }
        spanSquared = distanceSquared(points[0], points[1]);
    }
};

/// The first, if several have it; 0 if none is a number.
int laneOfLeast(Float4 values) {
    // Spreads the least value to all lanes in two steps: {5, 2, 7, 3} becomes {2, 2, 3, 3} and
    // then {2, 2, 2, 2}.
    const Float4 ofPairs = minimum(values, __builtin_shufflevector(values, values, 1, 0, 3, 2));
    const Float4 least = minimum(ofPairs, __builtin_shufflevector(ofPairs, ofPairs, 2, 3, 0, 1));
    // If no lane is equal, `countr_zero` returns the width of its type, which the remainder turns
    // into lane 0.
    return std::countr_zero(laneBits(values == least)) % 8;
}

/// What to take from an error so that the solver corrects all of it in one step.
float restOfError(float error) {
    // Subtracting the result leaves error / reduction, and the solver's reduction then brings that
    // back to the whole error. With a reduction of 0.5, an error of -0.1 is passed on as -0.2.
    return error - error / kSimContactErrorReduction;
}

}  // namespace

void SimContactCallbackPatch::beginContacts() {
    // Must run before the groups are cleared, since the impulses are stored in them.
    for (PersistentPatch& patch : patches) keepImpulses(patch);
    groups.clear();
    externalContacts.clear();
}

void SimContactCallbackPatch::addContact(const LowContact& contact) {
    const bool isSwapped = manager->isSwapped();
    const PhVec3 normal = isSwapped ? -contact.normal : contact.normal;
    // Compares with the last group only, so contacts should arrive sorted by normal to fill their
    // groups. A normal that is not a number fails the test and opens a new group.
    const bool fitsLastGroup =
        !groups.empty() && groups.back().count < kGroupSize && dot(groups.back().normal, normal) > kSameNormal;
    if (!fitsLastGroup) groups.emplace_back(normal);

    ContactGroup& group = groups.back();
    const int place = group.count++;
    group.points[place] = LowContactPoint{contact.point.x, contact.point.y, contact.point.z, contact.separation};
    group.features[place] = {contact.feature0, contact.feature1};
    // The generator saw the atoms in the opposite order, so the features change places just as the
    // normal changes sign.
    if (isSwapped) std::swap(group.features[place][0], group.features[place][1]);
    group.gap = contact.gap;
}

void SimContactCallbackPatch::addContacts(const PhVec3& normal, std::span<const LowContactPoint> points) {
    // Ten points make groups of 4, 4 and 2. These are never merged with the group before them,
    // even if the normals agree.
    for (size_t first = 0; first < points.size(); first += kGroupSize) {
        ContactGroup& group = groups.emplace_back(manager->isSwapped() ? -normal : normal);
        for (; group.count < kGroupSize && first + group.count < points.size(); ++group.count) {
            group.points[group.count] = points[first + group.count];
        }
    }
}

void SimContactCallbackPatch::endContacts() {
    // Bodies that roll on each other get a new patch, which takes over the load.
    struct {
        PhVec3 normal;
        float load = 0;
        float olderLoad = 0;
    } lost;
    // Old patches are checked before any region is added, as `revalidate` empties their chains and
    // renews the world normals that `patchFor` compares.
    for (size_t i = 0; i < patches.size();) {
        if (revalidate(patches[i])) {
            ++i;
        } else {
            // Only the last loaded patch to be dropped is remembered, and at most one new patch
            // receives its load.
            if (patches[i].load > 0) lost = {patches[i].worldNormal, patches[i].load, patches[i].olderLoad};
            // The last patch moves into this place, so `i` stays and that one is checked next.
            swapRemoveAt(patches, i);
        }
    }

    // A region is a run of groups whose normals agree from one to the next.
    uint32_t regionStart = 0;
    // Runs one past the last group to close the final region. For normals A, A, B it adds the
    // regions [0, 2) and [2, 3); without groups it adds none.
    for (uint32_t end = 1; end <= groups.size(); ++end) {
        if (end == groups.size() || !(dot(groups[end].normal, groups[end - 1].normal) > kSameNormal)) {
            addRegion(std::exchange(regionStart, end), end);
        }
    }
    for (PersistentPatch& patch : patches) {
        // A surviving patch that bore nothing in the last solve counts as new too.
        const bool isNew = patch.load == 0 && patch.groupCount != 0;
        if (lost.load > 0 && isNew && dot(lost.normal, patch.worldNormal) > kRolledNormal) {
            patch.load = std::exchange(lost.load, 0.0f);
            patch.olderLoad = lost.olderLoad;
        }
        inheritImpulses(patch);
    }
}

void SimContactCallbackPatch::keepImpulses(PersistentPatch& patch) const {
    // The loads move back by one solve, so that `load` and `olderLoad` cover the last two.
    patch.olderLoad = std::exchange(patch.load, 0.0f);
    for (uint32_t index = patch.firstGroup; index != kNoGroup; index = groups[index].next) {
        for (const float impulse : groups[index].impulses) patch.load += impulse;
    }
    patch.formerCount = 0;
    // Points are matched one by one only for a patch of a single group. Larger ones keep just
    // their total.
    if (patch.groupCount != 1 || patch.load == 0) return;
    const ContactGroup& group = groups[patch.firstGroup];
    patch.formerCount = group.count;
    patch.formerPoints = group.points;
    // The separation is no longer needed, so its lane carries the impulse.
    for (int i = 0; i < group.count; ++i) patch.formerPoints[i][3] = group.impulses[i];
}

PH_VECTOR_CODE void SimContactCallbackPatch::inheritImpulses(const PersistentPatch& patch) {
    if (patch.load == 0 || patch.groupCount == 0) return;
    if (patch.groupCount == 1 && patch.formerCount != 0) {
        // Each former point hands its impulse to the nearest new one. They come in another order as often as not.
        ContactGroup& group = groups[patch.firstGroup];
        const auto [a, b, c, d] = group.points;
        const auto [x, y, z, separations] = transposed(a, b, c, d);
        const Int4 exists = Int4{0, 1, 2, 3} < group.count;
        for (const LowContactPoint& former : std::span(patch.formerPoints).first(patch.formerCount)) {
            const Vec3x4 offset{x - former[0], y - former[1], z - former[2]};
            // Unused places get the greatest distance and so are not chosen while a real one is
            // nearer. Two former points may pick the same new one, hence the sum, which keeps the
            // total load unchanged.
            group.impulses[laneOfLeast(exists ? dot(offset, offset) : splat(FLT_MAX))] += former[3];
        }
        return;
    }
    int pointCount = 0;
    for (uint32_t index = patch.firstGroup; index != kNoGroup; index = groups[index].next) {
        pointCount += groups[index].count;
    }
    for (uint32_t index = patch.firstGroup; index != kNoGroup; index = groups[index].next) {
        // With no matching points the load is spread evenly: 12 over groups of 4 and 2 points
        // gives 2 to each.
        std::fill_n(groups[index].impulses.begin(), groups[index].count, patch.load / static_cast<float>(pointCount));
    }
}

PH_VECTOR_CODE bool SimContactCallbackPatch::revalidate(PersistentPatch& patch) const {
    const PhMat34& frame0 = SimFrameOf(manager->getAtom0());
    const PhMat34& frame1 = SimFrameOf(manager->getAtom1());
    const PhVec3 normal = frame0.rotate(patch.localNormal.in0);
    const PhVec3 normalIn1 = frame1.inverseRotate(normal);
    // The normal is stored in both atoms, and the two copies drift apart once one atom tilts
    // against the other. Turning about the normal itself is allowed.
    if (patch.idle || !(dot(normalIn1, patch.localNormal.in1) > kSameNormal)) return false;

    const float centerGap = dot(frame0.t - frame1.t, normal);
    for (const LocalPair& anchor : std::span(patch.anchors).first(patch.anchorCount)) {
        // The distance between the anchor's two copies along the normal, computed in local space
        // to save rotating both arms. Sideways drift is left out, since undoing it is the task of
        // friction.
        const float gap = centerGap + dot(anchor.in0, patch.localNormal.in0) - dot(anchor.in1, normalIn1);
        if (!(std::fabs(gap) < manager->settings.contactDistance)) return false;
    }
    patch.worldNormal = normal;
    // The old chain points into groups that have been cleared. `addRegion` builds the new one.
    patch.firstGroup = kNoGroup;
    patch.groupCount = 0;
    return true;
}

SimContactCallbackPatch::PersistentPatch& SimContactCallbackPatch::patchFor(const PhVec3& normal) {
    for (PersistentPatch& patch : patches) {
        // Several regions may end up in the same patch. The reference returned holds only until
        // another patch is appended.
        if (dot(patch.worldNormal, normal) >= kSameNormal) return patch;
    }
    const PhVec3 normalIn0 = SimFrameOf(manager->getAtom0()).inverseRotate(normal);
    const PhVec3 normalIn1 = SimFrameOf(manager->getAtom1()).inverseRotate(normal);
    return patches.emplace_back(PersistentPatch{.worldNormal = normal, .localNormal = {normalIn0, normalIn1}});
}

void SimContactCallbackPatch::addRegion(uint32_t firstGroup, uint32_t endGroup) {
    PersistentPatch& patch = patchFor(groups[firstGroup].normal);
    for (uint32_t group = firstGroup; group < endGroup; ++group) {
        // Each group is put in front, so the chain runs from the last group to the first.
        groups[group].next = std::exchange(patch.firstGroup, group);
        ++patch.groupCount;
    }
    // Anchors that still hold are left alone, because friction pulls the atoms back to them;
    // choosing them again would accept the drift so far. A second anchor is added when a region
    // offers more than one point.
    const bool canGainAnchor = patch.anchorCount == 0 || (patch.anchorCount == 1 && groups[firstGroup].count > 1);
    if (canGainAnchor || patch.slipped) {
        chooseAnchors(patch, std::span(groups).subspan(firstGroup, endGroup - firstGroup));
    }
}

void SimContactCallbackPatch::chooseAnchors(PersistentPatch& patch, std::span<const ContactGroup> region) const {
    AnchorCandidates candidates;
    for (const ContactGroup& group : region) {
        for (int i = 0; i < group.count; ++i) candidates.offer(toVec3(group.points[i]));
    }
    for (uint32_t i = 0; i < candidates.count; ++i) {
        // Both copies come from the same world point, so friction starts without an error.
        patch.anchors[i] = {SimFrameOf(manager->getAtom0()).inverseTransform(candidates.points[i]),
                            SimFrameOf(manager->getAtom1()).inverseTransform(candidates.points[i])};
    }
    patch.anchorCount = candidates.count;
    patch.slipped = false;
}

void SimContactCallbackPatch::lostTouch() {
    beginContacts();
    patches.clear();
}

void SimContactCallbackPatch::moveHold(int atom, const PhPose& change, DynShift shift) {
    const auto member = atom == 0 ? &LocalPair::in0 : &LocalPair::in1;
    for (PersistentPatch& patch : patches) {
        // The normal has to be read before it is rotated below, and both are in the space of the
        // atom that moved.
        const PhPose moved = shift == DynShift::kMass ? change : slideOf(change, patch.localNormal.*member);
        for (LocalPair& anchor : patch.anchors) anchor.*member = moved.transform(anchor.*member);
        patch.localNormal.*member = moved.rotate(patch.localNormal.*member);
    }
}

void SimContactCallbackPatch::buildRows(const SimRowContext& context) {
    for (PersistentPatch& patch : patches) {
        // A patch that finds no contacts is kept for this step, and `revalidate` drops it in the
        // next generation.
        patch.idle = patch.groupCount == 0;
        if (!patch.idle) buildPatchRows(context, patch);
    }
}

void SimContactCallbackPatch::buildPatchRows(const SimRowContext& context, PersistentPatch& patch) {
    const DynManagerDesc& settings = manager->settings;
    const bool hasFriction =
        (settings.staticFriction > 0 || settings.dynamicFriction > 0) && !manager->partsWithoutFriction();
    auto& run = manager->beginRun<SimPatch>(context, settings.dominance0, settings.dominance1);
    run.normal = toFloat4(patch.worldNormal);
    for (size_t i = 0; i < run.anchors.size(); ++i) {
        // Places without an anchor repeat the first one, so that the run holds no unset values;
        // `anchorCount` says how many count.
        const LocalPair& anchor = patch.anchors[i < patch.anchorCount ? i : 0];
        run.anchors[i] = {toFloat4(anchor.in0), toFloat4(anchor.in1)};
    }
    run.anchorCount = hasFriction ? patch.anchorCount : 0;
    run.contactDistance = settings.contactDistance;
    run.maxPartingSpeed = manager->getMaxPartingSpeed(context.step);
    run.staticFriction = settings.staticFriction;
    run.dynamicFriction = settings.dynamicFriction;
    run.restitution = settings.restitution;
    run.bounceThreshold = bounceThreshold;
    run.slipped = &patch.slipped;
    run.friction = settings.accumulateImpulses ? &patch.friction : nullptr;
    // A patch has to have a load from the solve before last as well, so a first touch does not yet
    // count as bearing.
    if (patch.olderLoad > 0 && SimLoadBearing::concerns(run.pair)) {
        context.loadBearing.add(run.pair, patch.worldNormal, patch.load, patch.slipped, context.step);
        if (!hasFriction) patch.slipped = true;  // And no row will tell.
    }

    // Starting from zero keeps the depth from becoming negative when no point overlaps. Only the
    // separation lane is used afterwards.
    LowContactPoint least{};
    for (uint32_t index = patch.firstGroup; index != kNoGroup; index = groups[index].next) {
#pragma GCC unroll 4
        for (const LowContactPoint& point : groups[index].points) least = minimum(least, point);
    }
    const float depth = -least[3];
    const float change = std::fabs(depth - std::exchange(patch.depth, depth));
    const float noticeable = SimNoticeableDepth(settings.contactDistance, context.step.dt);
    run.isDeep = depth - settings.contactDistance > noticeable;
    // With a noticeable depth of 0.01 the limit is 0.0015: going from 0.020 to 0.021 counts as
    // held, going to 0.022 does not.
    run.isHeld = change <= kHeldShare * noticeable;
    context.island.hasContact = true;
    context.island.isDeep |= run.isDeep;

    for (uint32_t index = patch.firstGroup; index != kNoGroup; index = groups[index].next) {
        ContactGroup& group = groups[index];
        auto& row = context.rows.appendRow<SimPatchGroup>();
        row.points = group.points;
        if (manager->partsAtOnce()) {
            // The allowed depth of `contactDistance` is added first, so only what exceeds it is
            // scaled up.
            for (LowContactPoint& point : row.points) point[3] -= restOfError(point[3] + settings.contactDistance);
        }
        row.startImpulses = std::bit_cast<Float4>(group.impulses);
        row.normal = group.normal;
        row.gap = group.gap;
        row.count = group.count;
        // The solver's results land in the group itself, where `keepImpulses` and `getImpulse`
        // look for them.
        row.impulses = &group.impulses;
    }
}

bool SimContactCallbackPatch::hasPressed() const {
    // The loads are brought up to date by `beginContacts`, so a solve counts here only once the
    // next generation has begun.
    return std::ranges::any_of(patches, [](const PersistentPatch& patch) { return patch.load + patch.olderLoad > 0; });
}

void SimContactCallbackPatch::prefetch() const {
    if (!groups.empty()) LowPrefetch(&groups.front(), &groups.front().features);
    if (!patches.empty()) LowPrefetch(&patches.front(), &patches.front().localNormal);
}

uint32_t SimContactCallbackPatch::getConstraintCount() const {
    uint32_t count = 0;
    for (const ContactGroup& group : groups) count += static_cast<uint32_t>(group.count);
    return count;
}

LowContact SimContactCallbackPatch::getDeepest() const {
    LowContact deepest;
    for (const ContactGroup& group : groups) {
        for (const LowContactPoint& point : std::span(group.points).first(group.count)) {
            // Strictly less, so the first of several equally deep points wins.
            if (point[3] < deepest.separation) deepest = {toVec3(point), group.normal, point[3]};
        }
    }
    return deepest;
}

PhVec3 SimContactCallbackPatch::getImpulse(uint32_t contactId) const {
    // Reverses the numbering of `describeContacts`: with groups of four, id 6 is place 2 of group
    // 1.
    const uint32_t groupIndex = contactId / kGroupSize;
    const ContactGroup& group = groups[groupIndex];
    const float impulse = group.impulses[contactId % kGroupSize];
    for (const PersistentPatch& patch : patches) {
        float load = 0;
        bool isOwner = false;
        for (uint32_t index = patch.firstGroup; index != kNoGroup; index = groups[index].next) {
            isOwner |= index == groupIndex;
            // Summed anew, because `patch.load` still holds the load from before this solve.
            for (const float one : groups[index].impulses) load += one;
        }
        if (!isOwner || load == 0) continue;
        // Each point has the share of the patch's friction that it has in the load.
        const PhVec3 friction = QuatFromXAxisTo(group.normal).inverseRotate(patch.friction * (impulse / load));
        return {impulse, friction.y, friction.z};
    }
    return {impulse, 0, 0};
}

void SimContactCallbackPatch::describeContacts() {
    for (uint32_t index = 0; index < groups.size(); ++index) {
        const ContactGroup& group = groups[index];
        const PhQuat frame = QuatFromXAxisTo(group.normal);
        for (int i = 0; i < group.count; ++i) {
            // Zero at the allowed depth: a separation of -0.03 with a contact distance of 0.02
            // gives -0.01.
            const PhVec3 error(group.points[i][3] + manager->settings.contactDistance, 0, 0);
            // Ids skip the unused places of a group while positions in the array do not. Groups of
            // 3 and 2 points get the ids 0, 1, 2, 4 and 5.
            externalContacts.emplace_back(*this, index * kGroupSize + i,
                                          describe(toVec3(group.points[i]), frame, error), group.features[i]);
        }
    }
}

}  // namespace ph
