/*
 * Turns a shape description into the matching Shape subclass. makeShape visits the geometry
 * variant, the overload for the alternative it holds picks class and memory tag, and make
 * allocates and constructs the object. The caller owns the result.
 */
#include "physics/scene/shapes/ShapeFactory.h"

#include "physics/scene/MemoryTags.h"
#include "physics/scene/heightfield/HeightFieldShape.h"
#include "physics/scene/meshes/ConvexShape.h"
#include "physics/scene/meshes/TriangleMeshShape.h"
#include "physics/scene/shapes/BoxShape.h"
#include "physics/scene/shapes/CapsuleShape.h"
#include "physics/scene/shapes/PlaneShape.h"
#include "physics/scene/shapes/SphereShape.h"
#include "physics/scene/wheels/WheelShape.h"

namespace ph {
namespace {

// Lives for a single visit, so references to the actor and the description are enough. A new
// alternative in CoreGeometry needs an overload here, or the visit does not compile.
struct ShapeFactory {
    RbActor& actor;
    const CoreShapeDesc& desc;

    auto operator()(const PhPlane& plane) const { return make<PlaneShape>(memoryTag::kPlaneShape, plane); }
    auto operator()(const SphereGeometry& sphere) const { return make<SphereShape>(memoryTag::kSphereShape, sphere); }
    auto operator()(const BoxGeometry& box) const { return make<BoxShape>(memoryTag::kBoxShape, box); }
    auto operator()(const CapsuleGeometry& pill) const { return make<CapsuleShape>(memoryTag::kCapsuleShape, pill); }
    auto operator()(const WheelGeometry& wheel) const { return make<WheelShape>(memoryTag::kWheelShape, wheel); }
    auto operator()(const ConvexGeometry& hull) const { return make<ConvexShape>(memoryTag::kConvexShape, hull); }

    auto operator()(const TriangleMeshGeometry& mesh) const {
        return make<TriangleMeshShape>(memoryTag::kTriangleMeshShape, mesh);
    }
    auto operator()(const HeightFieldGeometry& field) const {
        return make<HeightFieldShape>(memoryTag::kHeightFieldShape, field);
    }

    template <typename Kind, typename Geometry>
    std::unique_ptr<Shape> make(PhMemoryTag tag, const Geometry& geometry) const {
        // Wrapped as the base type at once, because std::visit needs the same return type from
        // every overload. Deleting through Shape works since its destructor is virtual.
        return std::unique_ptr<Shape>(new (tag) Kind(actor, desc, geometry));
    }
};

}  // namespace

std::unique_ptr<Shape> makeShape(RbActor& actor, const CoreShapeDesc& desc) {
    return std::visit(ShapeFactory{actor, desc}, desc.geometry);
}

}  // namespace ph
