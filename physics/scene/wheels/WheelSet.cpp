#include "physics/scene/wheels/WheelSet.h"

#include "physics/scene/wheels/WheelShape.h"

namespace ph {

void WheelSet::onShapeCreated(Shape& shape) {
    if (shape.getType() == PhShapeType::kWheel) wheels.push_back(static_cast<WheelShape*>(&shape));
}

void WheelSet::onShapeReleased(Shape& shape) {
    if (shape.getType() == PhShapeType::kWheel) {
        static_cast<WheelShape&>(shape).releaseConstraints();
        std::erase(wheels, &shape);
    }
    for (WheelShape* wheel : wheels) wheel->forgetShape(shape);
}

void WheelSet::startStep(float dt) {
    for (WheelShape* wheel : wheels) wheel->startStep(dt);
}

void WheelSet::updateConstraints(float dt) {
    for (WheelShape* wheel : wheels) wheel->updateFriction(dt);
    for (WheelShape* wheel : wheels) wheel->updateSuspension();
}

void WheelSet::saveContacts() {
    for (WheelShape* wheel : wheels) wheel->saveContact();
}

}  // namespace ph
