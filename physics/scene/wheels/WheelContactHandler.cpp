/*
 * Finds a wheel's contact by casting its world segment against the other shape, reports it to the
 * pair, and hands it to the wheel if the pair has a response.
 */
#include "physics/scene/wheels/WheelContactHandler.h"

#include "physics/scene/pairs/RayContacts.h"
#include "physics/scene/pairs/ShapeInstancePairHL.h"
#include "physics/scene/wheels/WheelShape.h"

namespace ph {

void contactWheel(Shape& a, Shape& b, ShapeInstancePairHL& pair, NPhaseContext&) {
    const bool wheelIsFirst = a.getType() == PhShapeType::kWheel;
    auto& wheel = static_cast<WheelShape&>(wheelIsFirst ? a : b);
    Shape& other = wheelIsFirst ? b : a;
    const std::optional<RayContact> found = findRayContact(wheel.computeWorldSegment(), other);
    if (!found) return;

    const LowContact reported{found->point, found->normal, 0, wheel.getMaterial(), found->materialIndex};
    // The contact is built with the wheel first and must match the pair's order.
    pair.addStreamedContact(wheelIsFirst ? reported : reported.swapped());
    if (pair.hasResponse()) wheel.addContact(*found, other);
}

}  // namespace ph
