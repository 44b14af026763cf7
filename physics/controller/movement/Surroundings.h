#pragma once

#include <span>

#include "physics/controller/PhController.h"
#include "physics/controller/movement/SweptVolume.h"
#include "physics/foundation/FunctionRef.h"

namespace ph {

class DebugGeometryBuffer;

/// A point where a moving controller would touch a shape or another controller.
struct SweptContact {
    float distance;
    PhVec3d point;
    PhVec3 normal;
    PhShape* shape;            ///< Null for a controller.
    PhController* controller;  ///< Null for a shape.
    float height;              ///< Of the controller.
};

/// The world as one move sees it. The answers may change with each reported hit.
class Surroundings {
public:
    using ControllerVisitor = FunctionRef<void(PhController&, const SweptVolume&, const PhVec3d& yielded)>;

    virtual PhScene& getScene() const = 0;
    /// Whether a shape that the filter passes is an obstacle.
    virtual bool isStoppedBy(const PhShape& shape) const = 0;
    /// Visits the other controllers that are obstacles and touch the box. `yielded` is how far one has made way for
    /// others in all its moves.
    virtual void visitControllers(const PhBounds3d& box, ControllerVisitor visit) const = 0;
    /// Null unless the user wants drawings.
    virtual DebugGeometryBuffer* getDebugBuffer() const = 0;

    /// Returns whether anyone listened, and so may have changed the world.
    virtual bool reportHit(const SweptContact& contact, const SweepPath& path) = 0;
    /// Whether a reported hit has led to the character's being put elsewhere, or released.
    virtual bool hasMoveEnded() const = 0;

    uint32_t activeGroups = kAllGroups;
    const PhGroupsMask* groupsMask = nullptr;

protected:
    ~Surroundings() = default;
};

}  // namespace ph
