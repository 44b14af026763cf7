#pragma once

#include "physics/controller/movement/CharacterSweeper.h"
#include "physics/foundation/Observable.h"

namespace ph {

class CharacterControllerManager;
class PhShapeDesc;

/// What the two kinds of controller share: the positions, the actor, and the world as their moves see it.
class Controller : public virtual PhController, private Surroundings, private Observer {
public:
    ~Controller() override;

    /// Takes it out of the scene. A move that is under way ends without further reports. False while a step keeps its
    /// actor there.
    bool retire();
    /// Also sends the actor after the character, if a step has kept it from following.
    void publishPosition();

    ControllerCollisionFlags move(const PhVec3& displacement, uint32_t groups, float minDistance, float sharpness,
                                  const PhGroupsMask* mask) override;
    bool setPosition(const PhVec3d& position) override;
    const PhVec3d& getPublishedPosition() const override { return publishedPosition; }
    const PhVec3d& getRawPosition() const override { return volume.position; }
    PhActor* getActor() const override { return actor; }
    void setCollision(bool enabled) override;
    void setStepOffset(float offset) override;
    void setInteraction(PhControllerInteraction value) override { interaction = value; }
    PhControllerInteraction getInteraction() const override { return interaction; }
    void invalidateCache() override { geometry.invalidate(); }
    void* getUserData() const override { return userData; }
    PhControllerType getType() const override { return volume.kind; }

protected:
    Controller(CharacterControllerManager& owner, PhScene& world, const PhControllerDesc& desc,
               const SweptVolume& volume);

    void createActor(PhShapeDesc& shape, const PhMat33& orientation);
    /// It is smaller than the volume, so that it does not rub on shapes that the character stands against. Triggers
    /// meet the whole character all the same.
    SweptVolume getActorSize() const;
    /// The first shape of the actor; null without one, and if the user has put one of another kind in its place.
    PhShape* getOwnShape() const;
    template <class Kind>
    Kind* getOwnShapeAs() const {
        return dynamic_cast<Kind*>(getOwnShape());
    }

    /// Shrinks at once, and grows in the next move that finds room for it.
    void resizeTo(const SweptVolume& size);
    const SweptVolume& getSize() const { return wantedSize; }

private:
    PhScene& getScene() const override { return scene; }
    bool isStoppedBy(const PhShape& shape) const override;
    void visitControllers(const PhBounds3d& box, ControllerVisitor visit) const override;
    DebugGeometryBuffer* getDebugBuffer() const override;
    bool reportHit(const SweptContact& contact, const SweepPath& path) override;
    bool hasMoveEnded() const override { return moveHasEnded; }

    /// The scene's user may release the actor, like any other.
    void onEvent(ObserverEvent event, Observable& source) override;
    void forgetActor();

    bool ignoresPairWith(const PhShape& shape) const;
    bool isStoppedBy(const Controller& other) const;
    void showTriggersWholeSize();
    void arriveAt(const PhVec3d& position, float sharpness);
    /// During a step it is refused, and the next move or publication makes up for it.
    void moveActor();
    /// For a step that it has climbed, which is steeper than 45 degrees. At the speed of that, the actor would fling
    /// bodies that lie on its head.
    void raiseActor(float height);

    CharacterControllerManager& manager;
    PhScene& scene;
    PhActor* actor = nullptr;
    PhVec3 actorGoal;
    WalkingRules rules;
    PhControllerInteraction interaction;
    PhUserControllerHitReport* callback;
    void* userData;

    SweptVolume volume;
    SweptVolume wantedSize;
    PhVec3d yielded;           ///< The sum of the ways on which it made way for others.
    PhVec3d filteredPosition;  ///< With the height smoothed.
    PhVec3d publishedPosition;
    bool isMoving = false;
    bool moveHasEnded = false;
    bool wasPlaced = true;  ///< Since the last move.
    TouchedGeometry geometry;
};

}  // namespace ph
