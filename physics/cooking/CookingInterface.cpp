/*
 * Offers the free cooking functions through an object with virtual methods. Each method passes its
 * arguments unchanged to the function of the same name in `ph`, and the object has no data of its
 * own, so calls through it and direct calls can be mixed.
 */
#include "physics/cooking/CookingInterface.h"

namespace ph {
namespace {

class CookingInterface final : public PhCookingInterface {
    bool PhInitCooking(PhUserAllocator* allocator, PhUserOutputStream* stream) override {
        // The `ph::` is needed here and in the other methods: without it the name would find the
        // method itself, which would call itself without end.
        return ph::PhInitCooking(allocator, stream);
    }

    void PhCloseCooking() override { ph::PhCloseCooking(); }

    bool SetCookingParameters(const CookingParameters& value) override { return ph::SetCookingParameters(value); }
    const CookingParameters& GetCookingParameters() const override { return ph::GetCookingParameters(); }
    bool TargetPlatformDiffers() const override { return ph::TargetPlatformDiffers(); }

    bool CookTriangleMeshToStream(const TriangleMeshCookDesc& desc, PhStream& stream) override {
        return ph::CookTriangleMeshToStream(desc, stream);
    }

    bool CookConvexMeshToStream(const ConvexMeshCookDesc& desc, PhStream& stream) override {
        return ph::CookConvexMeshToStream(desc, stream);
    }

    bool ScaleCookedConvexMesh(PhStream& source, float factor, PhStream& destination) override {
        return ph::ScaleCookedConvexMesh(source, factor, destination);
    }

    bool PhCreatePMap(PhPMap& pmap, const TriangleMesh& mesh, uint32_t density, PhUserOutputStream* output) override {
        return ph::PhCreatePMap(pmap, mesh, density, output);
    }

    bool PhReleasePMap(PhPMap& pmap) override { return ph::PhReleasePMap(pmap); }
};

}  // namespace

PhCookingInterface& PhGetCookingInterface() {
    // It is created on the first call, which the language makes safe even when several threads
    // arrive together.
    static CookingInterface instance;
    return instance;
}

}  // namespace ph
