#pragma once

#include <optional>
#include <span>

#include "physics/foundation/math/Primitives.h"

namespace ph {

class ChunkReader;
class ChunkWriter;

/// The mass properties of the solid inside a mesh, at density 1.
struct MeshMass {
    float mass = 0;
    PhMat33 inertia{};  ///< About the origin of the mesh's frame.
    PhVec3 centerOfMass{};
};

/// What cooking measures of either kind of mesh.
struct MeshMeasures {
    /// A length below which the mesh's coordinates cannot be told apart.
    float geometricEpsilon = 0;
    PhSphere sphere{};
    PhBounds3 bounds{};
    std::optional<MeshMass> mass{};  ///< Those of its bounds if it is open, and nothing if it is flat.

    /// False when a number is not finite or the bounds are inverted.
    bool load(ChunkReader& reader);
    void save(ChunkWriter& writer) const;
};

}  // namespace ph
