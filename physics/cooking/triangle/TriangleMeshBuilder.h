#pragma once

#include "physics/cooking/Cooking.h"
#include "physics/mesh/topology/EdgeList.h"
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
    bool standsOut(uint32_t index) const;
    void computeEdgeFlags();

    CookingParameters parameters;
    EdgeList edges;
    GeoScratch<PhPlane> planes;  ///< Of the triangles, in the order of the tree.
    bool paged = false;
};

}  // namespace ph
