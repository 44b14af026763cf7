#pragma once

#include "physics/cooking/Cooking.h"

namespace ph {

/// The functions of `Cooking.h` as one object, for a tool that is handed the library instead of linking it.
class PhCookingInterface {
public:
    virtual bool PhInitCooking(PhUserAllocator* allocator = nullptr, PhUserOutputStream* stream = nullptr) = 0;
    virtual void PhCloseCooking() = 0;

    virtual bool SetCookingParameters(const CookingParameters& parameters) = 0;
    virtual const CookingParameters& GetCookingParameters() const = 0;
    virtual bool TargetPlatformDiffers() const = 0;

    virtual bool CookTriangleMeshToStream(const TriangleMeshCookDesc& desc, PhStream& stream) = 0;
    virtual bool CookConvexMeshToStream(const ConvexMeshCookDesc& desc, PhStream& stream) = 0;
    virtual bool ScaleCookedConvexMesh(PhStream& source, float factor, PhStream& destination) = 0;

    virtual bool PhCreatePMap(PhPMap& pmap, const TriangleMesh& mesh, uint32_t density,
                              PhUserOutputStream* output = nullptr) = 0;
    virtual bool PhReleasePMap(PhPMap& pmap) = 0;

protected:
    ~PhCookingInterface() = default;
};

/// It lasts as long as the process, and shares the state of the functions.
PhCookingInterface& PhGetCookingInterface();

}  // namespace ph
