#pragma once

#include "physics/controller/PhControllerDesc.h"
#include "physics/scene/PublicTypes.h"

namespace ph {

/// Where a move met something. Below may be a slope on which it slides: it stands if `onShapeHit` tells of a normal
/// whose upward part is at least the slope limit.
enum class ControllerCollisionFlag : uint32_t { kSides = 1, kAbove = 2, kBelow = 4 };
using ControllerCollisionFlags = PhFlags<ControllerCollisionFlag>;

/// The user data of the shape that stands for a controller. It is a number, not an address.
inline constexpr uintptr_t kControllerShapeMark = 0x43435453;

/// A character that is moved by displacements instead of forces. See `PhControllerDesc` for the properties.
///
/// A lift carries it up and down, and a door pushes it aside; but a platform that moves sideways slides away under it.
/// It passes through wheels and triggers, through shapes that no query of the scene finds, and through those that it is
/// deep in when it is put somewhere. A body is a wall to it, however light; but it pushes along one that has come to
/// lean on it, however heavy.
class PhController {
public:
    /// Moves as far as it can: up, sideways along the surfaces that it meets, and down. It stops once less than
    /// `minDistance` is left. With a `sharpness` below 1 the published height follows by that share in each move, which
    /// smooths steps. With a negative one the move is only tried.
    virtual ControllerCollisionFlags move(const PhVec3& displacement, uint32_t activeGroups = kAllGroups,
                                          float minDistance = 0.00001f, float sharpness = 1,
                                          const PhGroupsMask* groupsMask = nullptr) = 0;

    /// Goes there at once, whatever is in the way. The next move steps out of shapes that the character is not deep in.
    virtual bool setPosition(const PhVec3d& position) = 0;
    /// As of the last `PhControllerManager::updateControllers` or `setPosition`.
    virtual const PhVec3d& getPublishedPosition() const = 0;
    const PhVec3d& getPosition() const { return getPublishedPosition(); }
    /// As of the last move, and not smoothed.
    virtual const PhVec3d& getRawPosition() const = 0;

    /// The kinematic actor that stands for it in the scene, at four fifths of its size, and follows it at each step.
    /// Null if the scene would not make one, or once the scene's user has released it.
    virtual PhActor* getActor() const = 0;
    /// Whether that actor collides.
    virtual void setCollision(bool enabled) = 0;

    virtual void setStepOffset(float offset) = 0;
    virtual void setInteraction(PhControllerInteraction interaction) = 0;
    virtual PhControllerInteraction getInteraction() const = 0;

    /// A controller remembers the static shapes around it until one is added, changed or released. Call this after
    /// changing the pair flags of one.
    virtual void invalidateCache() = 0;

    virtual void* getUserData() const = 0;
    virtual PhControllerType getType() const = 0;

    /// The controller as one of its kinds, or null: `controller.is<PhCapsuleController>()`.
    template <class Kind>
    Kind* is() {
        return dynamic_cast<Kind*>(this);
    }

protected:
    virtual ~PhController() = default;
};

// The setters below report and refuse what a description would not allow. A character that grows does so in the next
// move that finds room for it, with its feet on the ground.

class PhBoxController : public virtual PhController {
public:
    virtual PhVec3 getExtents() const = 0;
    virtual bool setExtents(const PhVec3& extents) = 0;
};

class PhCapsuleController : public virtual PhController {
public:
    virtual float getRadius() const = 0;
    virtual bool setRadius(float radius) = 0;
    virtual float getHeight() const = 0;
    virtual bool setHeight(float height) = 0;
    virtual PhClimbingMode getClimbingMode() const = 0;
    virtual bool setClimbingMode(PhClimbingMode mode) = 0;
};

}  // namespace ph
