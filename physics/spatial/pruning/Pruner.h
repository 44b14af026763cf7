#pragma once

#include <variant>

#include "physics/foundation/FunctionRef.h"
#include "physics/geo/PlaneSet.h"
#include "physics/geo/RaySlabs.h"
#include "physics/spatial/Signature.h"
#include "physics/spatial/pruning/PruningPool.h"

namespace ph::Spatial {

/// Narrows a query down to the objects whose bounds it touches. The kinds differ in the structure they keep over the
/// pool. A query visits each such object once, in no promised order, and must not add, move or remove objects.
class Pruner : public PhAllocateable<> {
public:
    using Volume = std::variant<PhSphere, PhBounds3, PhBox, PhCapsule>;

    /// Returns whether the query should go on.
    using Visitor = FunctionRef<bool(Prunable&)>;
    /// `cut`: a plane passes through the object's bounds.
    using CullVisitor = FunctionRef<void(Prunable&, bool cut)>;

    virtual ~Pruner() = default;

    /// False when the pool is full.
    virtual bool InsertObject(Prunable& object) {
        signature.NoteChange();
        return pool.AddObject(object);
    }

    virtual void RemoveObject(Prunable& object) {
        signature.NoteChange();
        pool.RemoveObject(object);
    }

    virtual void UpdateObject(Prunable& object) {
        signature.NoteChange();
        pool.InvalidateBox(object);
    }

    /// Brings the structure up to date after a batch of changes; otherwise the next query does.
    virtual void Commit() {}

    /// For a kind that renews its structure bit by bit: over how many commits.
    virtual void SetRebuildRateHint(uint32_t) {}

    /// These two return false when the visitor stopped them. A ray's visitor may lower `maxDistance` as it goes.
    virtual bool Overlap(const Volume& volume, Visitor visit) = 0;
    virtual bool Raycast(const RaySlabs& ray, const float& maxDistance, Visitor visit) = 0;
    virtual void Cull(const PlaneSet& planes, CullVisitor visit) = 0;

    uint32_t GetChangeCount() const { return signature.GetChangeCount(); }
    PruningPool& GetPool() { return pool; }

protected:
    PruningPool pool;
    Signature signature;
};

}  // namespace ph::Spatial
