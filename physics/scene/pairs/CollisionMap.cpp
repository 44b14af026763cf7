#include "physics/scene/pairs/CollisionMap.h"

#include "physics/scene/Scene.h"
#include "physics/scene/shapes/BoxShape.h"
#include "physics/scene/shapes/CapsuleShape.h"
#include "physics/scene/shapes/SphereShape.h"

namespace ph {

InteractionType CollisionMap::classifyPair(const Shape& a, const Shape& b) {
    if (!a.getScene().getPairFilter().shouldCollide(a, b)) return InteractionType::kMarker;
    return a.isTrigger() || b.isTrigger() ? InteractionType::kTrigger : InteractionType::kShapePair;
}

bool CollisionMap::overlap(const Shape& a, const Shape& b) {
    if (a.getType() > b.getType()) return overlap(b, a);
    switch (b.getType()) {
        case PhShapeType::kPlane: return false;
        case PhShapeType::kSphere: return a.checkOverlapSphere(static_cast<const SphereShape&>(b).getWorldSphere());
        case PhShapeType::kBox: return a.checkOverlapOBB(static_cast<const BoxShape&>(b).getWorldOBB());
        case PhShapeType::kCapsule: return a.checkOverlapCapsule(static_cast<const CapsuleShape&>(b).getWorldCapsule());
    }
    return false;
}

}  // namespace ph
