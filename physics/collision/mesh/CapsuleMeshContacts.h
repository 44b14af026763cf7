#pragma once

#include "physics/collision/ContactWriter.h"
#include "physics/collision/mesh/MeshScratch.h"

namespace ph {

// The capsule is given in the mesh's frame.

/// Treats the triangle as a plane. False, without contacts, unless the capsule lies well inside it.
bool contactCapsuleSingleTriangle(const PhCapsule& capsule, const InternalTriangleMesh& mesh, uint32_t triangle,
                                  ContactWriter& contacts);

/// The contacts with those of the candidates that it touches, or that an end has sunk through by up to `allowance`.
void contactCapsuleTriangles(const PhCapsule& capsule, const InternalTriangleMesh& mesh,
                             std::span<const uint32_t> candidates, float allowance, float restDepth,
                             ContactWriter& contacts, MeshScratch& scratch);

}  // namespace ph
