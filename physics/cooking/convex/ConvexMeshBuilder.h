#pragma once

#include "physics/cooking/Cooking.h"
#include "physics/cooking/convex/ConvexHullBuilder.h"
#include "physics/mesh/convex/ConvexMesh.h"

namespace ph {

/// A convex mesh that is filled from a description, or loaded and scaled, and then saved.
class ConvexMeshBuilder : public ConvexMesh {
public:
    explicit ConvexMeshBuilder(const CookingParameters& cookingParameters) : parameters(cookingParameters) {}

    /// Once for each builder. False, with a report, when the description cannot be cooked.
    bool loadFromDesc(const ConvexMeshCookDesc& desc);

    /// Enlarges the mesh and keeps its mass. False for an empty mesh, or one that would outgrow the floats.
    bool scale(float factor);
    void save(PhStream& stream, bool fullPrecisionNormals) const;

private:
    HullOutcome computeConvexHull(std::span<const PhVec3> points, bool inflate);
    HullOutcome loadConvexHull(const IndexedMesh& surface);
    bool buildModel();
    void computeMass();

    CookingParameters parameters;
};

}  // namespace ph
