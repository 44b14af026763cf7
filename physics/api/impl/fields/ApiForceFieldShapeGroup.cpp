/*
 * Manages a set of force-field shapes, answers whether a point is in any of them, and passes their
 * joint bounds to one volume per core scene. Refreshing the shapes comes first, since containment,
 * drawing and the volumes all use the poses and bounds it leaves behind. Adding, removing and
 * looking up shapes takes the scene's write lock.
 */
#include "physics/api/impl/fields/ApiForceFieldShapeGroup.h"

#include "physics/api/impl/scene/ApiScene.h"

namespace ph {

ApiForceFieldShapeGroup::ApiForceFieldShapeGroup(ApiScene& scene, const PhForceFieldShapeGroupDesc& desc,
                                                 PhForceField* owner)
    : scene(scene), owner(owner), flags(desc.flags), name(desc.name) {
    userData = desc.userData;
    // Each shape goes through the public call, so an invalid descriptor is reported and left out
    // while the group is still built.
    for (const PhForceFieldShapeDesc* shape : desc.shapes) createShape(*shape);
}

// The group's shapes lock through this too, so they share the scene's one mutex. Callers must test
// the guard, since the lock can be refused.
WriteLockGuard ApiForceFieldShapeGroup::lockForWriting(Operation operation) const {
    return WriteLockGuard(scene.getWriteMutex(), operation);
}

void ApiForceFieldShapeGroup::refreshShapes(const PhMat34& frame) {
    bounds = {};
    for (const auto& shape : shapes.all()) {
        shape->refresh(frame);
        bounds.include(shape->getWorldBounds());
    }
    // A lone sphere of radius 0 ends up here, for instance.
    if (bounds.min == bounds.max) bounds = {};
}

bool ApiForceFieldShapeGroup::containsPoint(const PhVec3& point) const {
    // The joint box rejects distant points before any shape is asked. A shape created since the
    // last refresh is not covered by it yet.
    return bounds.contains(point) &&
           std::ranges::any_of(shapes.all(), [&](const auto& shape) { return shape->contains(point); });
}

void ApiForceFieldShapeGroup::refreshVolumes(std::span<Scene* const> coreScenes) {
    if (isExcludeGroup()) return;
    // Volumes match core scenes by index, so only the tail is new: with one volume and two scenes,
    // just the second scene gets a volume. A shorter list than before would make the subspan
    // invalid.
    for (Scene* added : coreScenes.subspan(volumes.size())) {
        volumes.push_back(std::make_unique<RawBoundsVolume>(*added, RawBoundsVolume::Interest::kShapesOfBodies));
    }
    for (const auto& volume : volumes) volume->setBounds(bounds);
}

void ApiForceFieldShapeGroup::visualize(DebugGeometryBuffer& buffer) const {
    constexpr uint32_t kOwnGroupColor = 0xFFFFCC;
    constexpr uint32_t kIncludeColor = 0xFF9933;
    constexpr uint32_t kExcludeColor = 0x990000;

    if (bounds.isEmpty()) return;
    buffer.addAABB(bounds, owner ? kOwnGroupColor : (isExcludeGroup() ? kExcludeColor : kIncludeColor));
    for (const auto& shape : shapes.all()) shape->visualize(buffer);
}

PhScene& ApiForceFieldShapeGroup::getScene() const {
    return scene;
}

// The shapes themselves are not written to the descriptor.
void ApiForceFieldShapeGroup::saveToDesc(PhForceFieldShapeGroupDesc& desc) const {
    desc.flags = flags;
    desc.name = name;
    desc.userData = userData;
}

void ApiForceFieldShapeGroup::setName(const char* value) {
    if (value) name = value;
}

PhForceFieldShape* ApiForceFieldShapeGroup::createShape(const PhForceFieldShapeDesc& desc) {
    const auto guard = lockForWriting("createShape");
    if (!guard) return nullptr;
    if (const char* fault = desc.findFault()) {
        reportInvalidDesc("ApiForceFieldShapeGroup", "createShape", "desc.isValid() fails!", fault);
        return nullptr;
    }
    std::unique_ptr<ApiForceFieldShape> shape = ApiForceFieldShape::create(*this, desc);
    return shape ? &shapes.add(std::move(shape)) : nullptr;
}

void ApiForceFieldShapeGroup::releaseShape(const PhForceFieldShape& shape) {
    const auto guard = lockForWriting("releaseShape");
    // A shape that is not in this group is ignored without a report.
    if (ApiForceFieldShape* found = guard ? shapes.find(&shape) : nullptr) shapes.remove(*found);
}

PhForceFieldShape* ApiForceFieldShapeGroup::getShapeByIndex(uint32_t index) {
    const auto guard = lockForWriting("getShapeByIndex");
    return guard && index < shapes.size() ? shapes.allPublic()[index] : nullptr;
}

PhForceFieldShape* ApiForceFieldShapeGroup::getNextShape() {
    const auto guard = lockForWriting("getNextShape");
    return guard ? shapeCursor.next(shapes.allPublic()) : nullptr;
}

void ApiForceFieldShapeGroup::resetShapesIterator() {
    if (const auto guard = lockForWriting("resetShapesIterator")) shapeCursor = {};
}

}  // namespace ph
