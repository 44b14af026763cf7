#pragma once

#include <cstdint>
#include <vector>

#include "base/math/Color.h"
#include "base/math/Matrix4x4.h"
#include "base/math/Vector2.h"

namespace vexil {

class Draft;

/// Triangles over shared vertices. Every channel but the positions may be empty.
struct MeshData {
    std::vector<Vector3f> positions;
    std::vector<Vector3f> normals;
    std::vector<Vector2f> uvs;
    std::vector<ColorRGBA32> colors;
    std::vector<int> bones;  ///< The one bone that carries each vertex.
    std::vector<Matrix4x4f> bindPoses;
    std::vector<uint16_t> indices;  ///< Three to a triangle; Cross(b - a, c - a) points to its front.

    /// Fills a draft of a Mesh, as one sub-mesh.
    void StoreIn(Draft& draft) const;
};

}  // namespace vexil
