#pragma once

#include "physics/collision/ContactWriter.h"
#include "physics/collision/mesh/MeshScratch.h"

namespace ph {

/// The contacts with those of the candidates that the sphere touches, or that its centre has sunk through by up to
/// `allowance`. The sphere is given in the mesh's frame.
void contactSphereTriangles(const PhSphere& sphere, const InternalTriangleMesh& mesh,
                            std::span<const uint32_t> candidates, float allowance, float restDepth,
                            ContactWriter& contacts, MeshScratch& scratch);

}  // namespace ph
