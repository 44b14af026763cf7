#pragma once

#include "physics/spatial/pruning/DynamicPruner2.h"

namespace ph::Spatial {

/// For a scene of which nobody knows how many objects and queries it will have. A query tests every object, like that
/// of a `FreePruner`, until so many have come that a tree would have cost a fraction of them. The tree follows the
/// objects only as long as the queries go on, so a scene without them pays nothing.
///
/// Unlike the other kinds it promises an order, that of the pool, so nobody can tell which way a query went.
class AutomaticPruner final : public DynamicPruner2 {
public:
    void UpdateObject(Prunable& object) override;
    void Commit() override;

    bool Overlap(const Volume& volume, Visitor visit) override;
    bool Raycast(const RaySlabs& ray, const float& maxDistance, Visitor visit) override;
    void Cull(const PlaneSet& planes, CullVisitor visit) override;

    /// Whether the last queries went through a tree.
    bool UsesTree() const { return HasTree() && followsObjects; }

private:
    /// An object that the tree has found.
    struct Candidate {
        uint32_t index;  ///< In the pool.
        bool cut;        ///< By a plane of a cull.
    };

    /// Counts a query, and brings the tree up to date if that has become worth it. False if the query must do without.
    bool PrepareTree();
    bool IsTreeWorn() const;

    template <typename Search, typename VisitCandidate>
    bool VisitInOrder(const Search& search, const VisitCandidate& visit);

    bool followsObjects = false;      ///< Otherwise the tree, if there is one, knows only which are in it.
    uint32_t refits = 0;              ///< Of the whole tree, since it was built.
    uint32_t queries = 0;             ///< Since the last commit.
    uint32_t queriesWithoutTree = 0;  ///< Since there was none.

    GeoContainer<Candidate> candidates;  ///< Of the queries under way: a visitor may start another.
};

}  // namespace ph::Spatial
