#pragma once

#include <bit>

#include "physics/foundation/Allocator.h"
#include "physics/foundation/Report.h"
#include "physics/mesh/MeshDescs.h"
#include "physics/mesh/stream/PhStream.h"

// Cooking turns the description of a mesh into the stream that the SDK loads. Several threads may cook at once, but
// not while another opens or closes the library or sets its parameters.

namespace ph {

class TriangleMesh;

struct CookingParameters {
    uint32_t targetPlatform = 0;      ///< 0 and 5 are little-endian, all others big-endian.
    float skinWidth = 0.025f;         ///< See `PhConvexFlag::kInflateHull`.
    bool collisionSpeedHint = false;  ///< Trees keep their boxes as floats: faster to walk, and twice the size.

    std::endian getByteOrder() const {
        return targetPlatform == 0 || targetPlatform == 5 ? std::endian::little : std::endian::big;
    }
};

/// Opens the library and resets its parameters. Calls nest; a null allocator is taken from the enclosing call. A stream
/// receives all reports of the physics library until the call is undone; null leaves them where they go.
bool PhInitCooking(PhUserAllocator* allocator = nullptr, PhUserOutputStream* stream = nullptr);

/// Undoes the latest `PhInitCooking`, whose stream is not used again, and resets the parameters if that leaves the
/// library open.
void PhCloseCooking();

bool SetCookingParameters(const CookingParameters& parameters);
const CookingParameters& GetCookingParameters();

/// Whether the target platform's byte order is not this machine's.
bool TargetPlatformDiffers();

// The cooking functions store nothing when they fail, and report why.

bool CookTriangleMeshToStream(const TriangleMeshCookDesc& desc, PhStream& stream);
bool CookConvexMeshToStream(const ConvexMeshCookDesc& desc, PhStream& stream);

/// Copies a cooked convex mesh, enlarged by a positive factor. The copy keeps its mass.
bool ScaleCookedConvexMesh(PhStream& source, float factor, PhStream& destination);

/// Computes a penetration map for `TriangleMesh::loadPMap`. Its data belongs to the caller until `PhReleasePMap`.
bool PhCreatePMap(PhPMap& pmap, const TriangleMesh& mesh, uint32_t density, PhUserOutputStream* output = nullptr);
bool PhReleasePMap(PhPMap& pmap);

}  // namespace ph
