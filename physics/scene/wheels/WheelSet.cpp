/*
 * Keeps a scene's wheels in a list as their shapes come and go, and runs each phase of a substep
 * over that list.
 */
#include "physics/scene/wheels/WheelSet.h"

#include "physics/scene/wheels/WheelShape.h"

namespace ph {

void WheelSet::onShapeCreated(Shape& shape) {
    if (shape.getType() == PhShapeType::kWheel) wheels.push_back(static_cast<WheelShape&>(shape).sceneNode);
}

// Each forgetShape takes the front wheel's node out of the shape's list, which is what ends the
// loop.
void WheelSet::onShapeReleased(Shape& shape) {
    if (shape.getType() == PhShapeType::kWheel) {
        auto& wheel = static_cast<WheelShape&>(shape);
        wheel.releaseConstraints();
        wheel.sceneNode.RemoveFromList();
    }
    while (!shape.getWheelsAbove().empty()) shape.getWheelsAbove().front().forgetShape(shape);
}

void WheelSet::startStep(float dt) {
    for (WheelShape& wheel : wheels) wheel.startStep(dt);
}

void WheelSet::updateConstraints(float dt) {
    for (WheelShape& wheel : wheels) wheel.updateFriction(dt);
    // Needs its own pass: updateFriction on one wheel can release the springs and stops of all
    // wheels of its actor, which are set again here.
    for (WheelShape& wheel : wheels) wheel.updateSuspension();
}

void WheelSet::saveContacts() {
    for (WheelShape& wheel : wheels) wheel.saveContact();
}

}  // namespace ph
