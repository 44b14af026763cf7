/*
 * Keeps static and dynamic objects in a pruner each and sends every change to the one that
 * `prunerOf` names. Queries wrap the caller's visitor in a group filter, then ask the selected
 * pruners in turn, static first.
 */
#include "physics/spatial/PruningEngine.h"

#include "physics/spatial/FreePruner.h"
#include "physics/spatial/StaticPruner.h"
#include "physics/spatial/VolumeTests.h"

namespace ph::Spatial {
namespace {

std::unique_ptr<Pruner> CreatePruner(PrunerType type) {
    if (type == PrunerType::kStaticTree) return std::make_unique<StaticPruner>();
    return std::make_unique<FreePruner>();
}

}  // namespace

PruningEngine::PruningEngine(const PruningEngineDesc& desc)
    : staticPruner(CreatePruner(desc.staticType)), dynamicPruner(CreatePruner(desc.dynamicType)) {
    // This only sets room aside; a pool can still grow past it, up to `kMaxObjects`.
    staticPruner->GetPool().Reserve(desc.staticCapacity);
    dynamicPruner->GetPool().Reserve(desc.dynamicCapacity);
}

bool PruningEngine::InsertObject(Prunable& object) {
    return !object.IsInPool() && prunerOf(object).InsertObject(object);
}

bool PruningEngine::RemoveObject(Prunable& object) {
    if (!object.IsInPool()) return false;
    // The pruner is looked up afresh, so whatever `prunerOf` goes by must not change while the
    // object is in a pool.
    prunerOf(object).RemoveObject(object);
    return true;
}

bool PruningEngine::UpdateObject(Prunable& object) {
    if (!object.IsInPool()) return false;
    prunerOf(object).UpdateObject(object);
    return true;
}

// The object must be in a pool, as its handle is the index of its box. The reference points into
// the pool's array and holds only until objects are next added or removed.
const PhBounds3& PruningEngine::GetObjectBox(Prunable& object) {
    return prunerOf(object).GetPool().GetObjectBox(object);
}

void PruningEngine::Commit() {
    staticPruner->Commit();
    dynamicPruner->Commit();
}

bool PruningEngine::RayQuery(const PhRay& ray, float maxDistance, const PruningFilter& filter, RayVisitor visit) {
    const auto filtered = [&](Prunable& object) {
        // An object of other groups answers true, so that the search goes on past it.
        return !object.MatchesGroups(filter.groupMask) || visit(object, maxDistance);
    };
    return askPruners(filter, [&](Pruner& pruner) { return pruner.Raycast(ray, maxDistance, filtered); });
}

bool PruningEngine::OverlapQuery(const Volume& volume, const PruningFilter& filter, Pruner::Visitor visit) {
    const auto touches = [&](const PhBounds3& box) {
        return std::visit([&](const auto& shape) { return touchesBounds(shape, box); }, volume);
    };
    const auto filtered = [&](Prunable& object) { return !object.MatchesGroups(filter.groupMask) || visit(object); };
    return askPruners(filter, [&](Pruner& pruner) { return pruner.Overlap(touches, filtered); });
}

void PruningEngine::CullQuery(const PlaneSet& planes, const PruningFilter& filter, bool includeHidden,
                              Pruner::CullVisitor visit) {
    const auto filtered = [&](Prunable& object, bool cut) {
        if (object.MatchesGroups(filter.groupMask) && (includeHidden || !object.IsHiddenFromCull())) visit(object, cut);
    };
    askPruners(filter, [&](Pruner& pruner) {
        pruner.Cull(planes, filtered);
        // A cull has no early end, so the dynamic pruner gets its turn too.
        return true;
    });
}

bool PruningEngine::askPruners(const PruningFilter& filter, FunctionRef<bool(Pruner&)> ask) {
    if (filter.pruners.has(PrunerSlot::kStatic) && !ask(*staticPruner)) return false;
    // A pruner that is not selected counts as having finished, so a query that selects none
    // returns true.
    return !filter.pruners.has(PrunerSlot::kDynamic) || ask(*dynamicPruner);
}

}  // namespace ph::Spatial
