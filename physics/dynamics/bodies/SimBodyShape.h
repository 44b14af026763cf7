#pragma once

#include "physics/dynamics/bodies/SimBodyAtom.h"
#include "physics/dynamics/bodies/SimShape.h"

namespace ph {

/// A shape placed on an atom or, without one, in the world.
class SimBodyShape : public SimObject<DynObjectType::kBodyShape> {
public:
    using SimObject::SimObject;

    void init(SimBodyAtom* owningAtom, SimShape& placedShape, const PhPose& pose);

    /// Stops the atom and the shape from marking this body shape's volumes.
    void detachVolumes();

    SimBodyAtom* getAtom() const { return atom; }
    /// Keeps the local pose and the volumes. Its contact managers belong to the former atom, and must be gone.
    void setAtom(SimBodyAtom* newAtom);
    const SimShape& getShape() const { return *shape; }

    /// Whether it has its atom's frame, as most have: that of a body's only shape is the centre of mass.
    bool isAtAtom() const { return atAtom; }

    PhMat34 computeWorldFrame() const {
        return atAtom ? atom->getFrame() : (atom ? atom->getPose() * localPose : localPose).toMatrix();
    }

    void setLocalPose(const PhPose& pose);

    /// Whether the geometry or its place in the world changed after the given stamps.
    bool changedSince(SimStamp managerStamp, SimStamp dynamicsStamp) const {
        return (atom && atom->getPoseStamp() > dynamicsStamp) || stamp > managerStamp ||
               shape->getStamp() > managerStamp;
    }

    /// Whether it, or its atom, was put where it is since the last step. The stamp is that of the manager which asks.
    bool wasPut(SimStamp managerStamp) const { return stamp > managerStamp || (atom && atom->getFormerPose()); }

    /// How far that has taken what is now at a point of the world.
    PhVec3 getShiftAt(const PhVec3& point, SimStamp managerStamp) const;
    /// How far that has turned it.
    PhVec3 getTurn(SimStamp managerStamp) const;

    /// Whether a script puts it or its atom elsewhere time and again.
    bool isOnItsWay() const;
    /// Where it was in the world in one of the last steps, if so.
    PhPose getPoseIn(SimStamp dynamicsStamp) const;
    /// How far that has taken a place on it in that step.
    PhVec3 getWayIn(SimStamp dynamicsStamp, const PhVec3& place) const;

    /// Makes a broad-phase volume follow this body shape.
    void addVolume(uint16_t volume);
    void removeVolume(uint16_t volume);

private:
    /// Where it was in the world before it was put where it is.
    PhPose getPoseBefore(SimStamp managerStamp) const;

    SimBodyAtom* atom = nullptr;
    SimShape* shape = nullptr;
    PhPose localPose;
    bool atAtom = false;
    SimStamp stamp = 0;
    SimVolumeSet volumes;
    PhPose formerPose;  ///< The local pose before `stamp` last changed.
    SimTrail trail;
};

}  // namespace ph
