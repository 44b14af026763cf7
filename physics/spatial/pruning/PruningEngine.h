#pragma once

#include <memory>

#include "physics/foundation/Flags.h"
#include "physics/spatial/pruning/Pruner.h"
#include "physics/spatial/pruning/PruningEngineDesc.h"

namespace ph::Spatial {

enum class PrunerSlot : uint32_t { kStatic = 1, kDynamic = 2 };

/// Which objects a query considers.
struct PruningFilter {
    PhFlags<PrunerSlot> pruners{PrunerSlot::kStatic, PrunerSlot::kDynamic};
    uint32_t groupMask = UINT32_MAX;
};

/// Finds the objects of a scene whose bounds a ray or a volume touches; the exact test is the caller's. Static and
/// dynamic objects have a pruner each, and the static one is asked first.
///
/// It takes no lock, and even a query may rebuild a structure. A visitor may start another query, but must not add,
/// move or remove objects.
class PruningEngine {
public:
    using Volume = Pruner::Volume;

    /// Returns whether the query should go on. Lowering `maxDistance` shortens the ray for the rest of it.
    using RayVisitor = FunctionRef<bool(Prunable&, float& maxDistance)>;

    explicit PruningEngine(const PruningEngineDesc& desc = {});

    /// False when the object is in a pool already, its pool is full or, after a report, its slot has no pruner.
    bool InsertObject(Prunable& object);

    /// These two return false for an object that is in no pool.
    bool RemoveObject(Prunable& object);
    bool UpdateObject(Prunable& object);

    /// The cached bounds of an inserted object.
    const PhBounds3& GetObjectBox(Prunable& object);

    /// Rises whenever one of the slot's objects is added, moved or removed.
    uint32_t GetChangeCount(PrunerSlot slot) const;

    /// Brings both pruners up to date; called once after a step's updates.
    void Commit();

    /// Over how many commits a tree of the dynamic objects is built anew; more than 3.
    void SetRebuildRateHint(uint32_t commits);

    /// The direction has length 1; `kMaxFloat` leaves the ray unbounded. Returns false when the visitor stopped it.
    bool RayQuery(const PhRay& ray, float maxDistance, const PruningFilter& filter, RayVisitor visit);

    /// Returns false when the visitor stopped it.
    bool OverlapQuery(const Volume& volume, const PruningFilter& filter, Pruner::Visitor visit);

    /// Visits the objects whose bounds are not wholly outside one of the planes.
    void CullQuery(const PlaneSet& planes, const PruningFilter& filter, bool includeHidden, Pruner::CullVisitor visit);

private:
    Pruner* prunerOf(const Prunable& object) { return (object.IsDynamic() ? dynamicPruner : staticPruner).get(); }
    bool askPruners(const PruningFilter& filter, FunctionRef<bool(Pruner&)> ask);

    // Null for a type that names no pruner.
    std::unique_ptr<Pruner> staticPruner;
    std::unique_ptr<Pruner> dynamicPruner;
};

}  // namespace ph::Spatial
