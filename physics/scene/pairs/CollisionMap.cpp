#include "physics/scene/pairs/CollisionMap.h"

#include "physics/scene/Scene.h"
#include "physics/scene/pairs/ShapePairTable.h"
#include "physics/scene/shapes/BoxShape.h"
#include "physics/scene/shapes/CapsuleShape.h"
#include "physics/scene/shapes/SphereShape.h"

namespace ph {
namespace {

using enum PhShapeType;

bool overlapSphere(const Shape& a, const Shape& b) {
    return a.checkOverlapSphere(static_cast<const SphereShape&>(b).getWorldSphere());
}

bool overlapBox(const Shape& a, const Shape& b) {
    return a.checkOverlapOBB(static_cast<const BoxShape&>(b).getWorldOBB());
}

bool overlapCapsule(const Shape& a, const Shape& b) {
    return a.checkOverlapCapsule(static_cast<const CapsuleShape&>(b).getWorldCapsule());
}

constexpr ShapePairTable<bool(const Shape&, const Shape&)> kOverlapTests{
    {kPlane, kSphere, overlapSphere},  {kPlane, kBox, overlapBox},       {kPlane, kCapsule, overlapCapsule},
    {kSphere, kSphere, overlapSphere}, {kSphere, kBox, overlapBox},      {kSphere, kCapsule, overlapCapsule},
    {kBox, kBox, overlapBox},          {kBox, kCapsule, overlapCapsule}, {kCapsule, kCapsule, overlapCapsule},
};

}  // namespace

InteractionType CollisionMap::classifyPair(const Shape& a, const Shape& b) {
    if (!a.getScene().getPairFilter().shouldCollide(a, b)) return InteractionType::kMarker;
    return a.isTrigger() || b.isTrigger() ? InteractionType::kTrigger : InteractionType::kLowLevelPair;
}

bool CollisionMap::overlap(const Shape& a, const Shape& b) {
    if (a.getType() > b.getType()) return overlap(b, a);
    const auto test = kOverlapTests.find(a.getType(), b.getType());
    return test != nullptr && test(a, b);
}

}  // namespace ph
