/*
 * Splits objects between two pruners by their dynamic flag and puts each query to one after the
 * other. Insertions, removals and updates go to the pruner that `prunerOf` picks. Queries wrap the
 * caller's visitor in a lambda that applies the group mask first, then pass through `askPruners`,
 * which skips slots that the filter leaves out and ends once a visitor stops the query.
 */
#include "physics/spatial/pruning/PruningEngine.h"

#include "physics/foundation/Report.h"
#include "physics/geo/Distance.h"
#include "physics/spatial/pruning/AutomaticPruner.h"
#include "physics/spatial/pruning/FreePruner.h"
#include "physics/spatial/pruning/LooseTreePruner.h"

namespace ph::Spatial {
namespace {

// `kNone` and unlisted values give null, which the engine treats as a slot without a pruner.
std::unique_ptr<Pruner> CreatePruner(PrunerType type, const PruningEngineDesc& desc) {
    switch (type) {
        case PrunerType::kStaticTree: return std::make_unique<StaticPruner>();
        case PrunerType::kDynamicTree: return std::make_unique<DynamicPruner2>();
        case PrunerType::kOctree: return std::make_unique<OctreePruner>(desc);
        case PrunerType::kQuadtree: return std::make_unique<QuadtreePruner>(desc);
        case PrunerType::kFree: return std::make_unique<FreePruner>();
        case PrunerType::kAutomatic: return std::make_unique<AutomaticPruner>();
        default: return nullptr;
    }
}

bool CapsuleTouchesAABB(const PhCapsule& capsule, const PhBounds3& bounds) {
    // The bounds of a plane span all floats and would overflow the distance; only their near part matters.
    const PhBounds3 reach = capsule.bounds().fattened(capsule.radius);
    // Along an axis where the bounds span all floats and the reach is 2 to 5, this keeps 2 to 5.
    // Where the bounds are 10 to 12, both ends clamp to 10, the side nearest the capsule, so the
    // distance still comes out right.
    const PhBounds3 nearPart{clamp(reach.min, bounds.min, bounds.max), clamp(reach.max, bounds.min, bounds.max)};
    // The comparison is strict: with radius 0.5, a squared distance of exactly 0.25 is no touch.
    return SegmentBoxDistSq(capsule.segment, PhBox::fromBounds(nearPart)).distanceSquared < square(capsule.radius);
}

}  // namespace

PruningEngine::PruningEngine(const PruningEngineDesc& desc)
    : staticPruner(CreatePruner(desc.staticType, desc)), dynamicPruner(CreatePruner(desc.dynamicType, desc)) {
    if (staticPruner) staticPruner->GetPool().Reserve(desc.staticCapacity);
    if (dynamicPruner) dynamicPruner->GetPool().Reserve(desc.dynamicCapacity);
}

bool PruningEngine::InsertObject(Prunable& object) {
    // An object has room for one handle, so a second insertion would overwrite the index that its
    // first pool relies on.
    if (object.IsInPool()) return false;
    if (Pruner* pruner = prunerOf(object)) return pruner->InsertObject(object);
    PhReportAssertFailure("mPruners[object.mDynamic]");
    return false;
}

bool PruningEngine::RemoveObject(Prunable& object) {
    if (!object.IsInPool()) return false;
    // The handle shows only that the object is in some pool; the caller must make sure that it is
    // this engine's.
    prunerOf(object)->RemoveObject(object);
    return true;
}

bool PruningEngine::UpdateObject(Prunable& object) {
    if (!object.IsInPool()) return false;
    prunerOf(object)->UpdateObject(object);
    return true;
}

// The handle indexes the pool's array, so the object must be inserted. Do not keep the reference
// while objects are added or removed, as entries then change places.
const PhBounds3& PruningEngine::GetObjectBox(Prunable& object) {
    return prunerOf(object)->GetPool().GetObjectBox(object);
}

uint32_t PruningEngine::GetChangeCount(PrunerSlot slot) const {
    const std::unique_ptr<Pruner>& pruner = slot == PrunerSlot::kStatic ? staticPruner : dynamicPruner;
    return pruner ? pruner->GetChangeCount() : 0;
}

void PruningEngine::Commit() {
    if (staticPruner) staticPruner->Commit();
    if (dynamicPruner) dynamicPruner->Commit();
}

void PruningEngine::SetRebuildRateHint(uint32_t commits) {
    if (dynamicPruner) dynamicPruner->SetRebuildRateHint(commits);
}

// The visitor and both pruners share this one `maxDistance`. If a static hit lowers it from 100 to
// 12, the dynamic pruner starts with 12.
bool PruningEngine::RayQuery(const PhRay& ray, float maxDistance, const PruningFilter& filter, RayVisitor visit) {
    const auto filtered = [&](Prunable& object) {
        return !object.MatchesGroups(filter.groupMask) || visit(object, maxDistance);
    };
    const RaySlabs prepared(ray);
    return askPruners(filter, [&](Pruner& pruner) { return pruner.Raycast(prepared, maxDistance, filtered); });
}

bool PruningEngine::OverlapQuery(const Volume& volume, const PruningFilter& filter, Pruner::Visitor visit) {
    // The pruners test a capsule only roughly.
    const PhCapsule* capsule = std::get_if<PhCapsule>(&volume);
    const auto filtered = [&](Prunable& object) {
        // The mask comes first because fetching the bounds may compute them again.
        const bool found = object.MatchesGroups(filter.groupMask) &&
                           (capsule == nullptr || CapsuleTouchesAABB(*capsule, GetObjectBox(object)));
        // An object that fails the tests must give true, or it would end the query for the rest.
        return !found || visit(object);
    };
    return askPruners(filter, [&](Pruner& pruner) { return pruner.Overlap(volume, filtered); });
}

void PruningEngine::CullQuery(const PlaneSet& planes, const PruningFilter& filter, bool includeHidden,
                              Pruner::CullVisitor visit) {
    const auto filtered = [&](Prunable& object, bool cut) {
        if (object.MatchesGroups(filter.groupMask) && (includeHidden || !object.IsHiddenFromCull())) visit(object, cut);
    };
    askPruners(filter, [&](Pruner& pruner) {
        pruner.Cull(planes, filtered);
        // A cull cannot be stopped, so this lets the dynamic pruner have its turn.
        return true;
    });
}

bool PruningEngine::askPruners(const PruningFilter& filter, FunctionRef<bool(Pruner&)> ask) {
    // A slot that is empty or filtered out counts as going on, so it never looks like a stopped
    // query.
    const auto goesOnAfter = [&](Pruner* pruner, PrunerSlot slot) {
        return pruner == nullptr || !filter.pruners.has(slot) || ask(*pruner);
    };
    return goesOnAfter(staticPruner.get(), PrunerSlot::kStatic) &&
           goesOnAfter(dynamicPruner.get(), PrunerSlot::kDynamic);
}

}  // namespace ph::Spatial
