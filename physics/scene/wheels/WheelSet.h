#pragma once

#include "base/containers/List.h"

namespace ph {

class Shape;
class WheelShape;

/// The wheels of a scene, in the order of their creation.
class WheelSet {
public:
    /// These two take shapes of every kind. No wheel keeps a contact with a shape that was released.
    void onShapeCreated(Shape& shape);
    void onShapeReleased(Shape& shape);

    /// Before the narrow phase: turns the axles, and forgets the last contacts.
    void startStep(float dt);
    /// Before the solver, when the bodies have their forces.
    void updateConstraints(float dt);
    /// Publishes the contacts and the axle speeds.
    void saveContacts();

private:
    vexil::List<WheelShape> wheels;
};

}  // namespace ph
