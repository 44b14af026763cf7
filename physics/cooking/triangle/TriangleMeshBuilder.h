#pragma once

#include "physics/cooking/Cooking.h"
#include "physics/mesh/triangle/TriangleMesh.h"

namespace ph {

/// A triangle mesh that is filled from a description and saved.
class TriangleMeshBuilder : public TriangleMesh {
public:
    explicit TriangleMeshBuilder(const CookingParameters& cookingParameters) : parameters(cookingParameters) {}

    /// Once for each builder. False, with a report, when the description cannot be cooked.
    bool loadFromDesc(const TriangleMeshCookDesc& desc);
    void save(PhStream& stream) const;

private:
    bool importCleaned(const TriangleMeshCookDesc& desc);
    void measure(const TriangleMeshCookDesc& desc);
    bool buildModel();
    bool computeParts();
    void computeEdgeFlags();

    CookingParameters parameters;
    bool paged = false;
};

}  // namespace ph
