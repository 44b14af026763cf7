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

    void setLocalPose(const PhPose& pose, DynShift shift = DynShift::kBody);

    /// Whether the geometry or its place in the world changed after the given stamps.
    bool changedSince(SimStamp managerStamp, SimStamp dynamicsStamp) const {
        return (atom && atom->getPoseStamp() > dynamicsStamp) || stamp > managerStamp ||
               shape->getStamp() > managerStamp;
    }

    /// Whether it, or its atom, was put elsewhere since the last step.
    bool wasPut() const { return wasPutOnAtom() || (atom && atom->wasPut()); }

    /// How a rigid motion has taken it to where it is: that of the last step, and by being put elsewhere since.
    struct Motion {
        PhVec3 center{};    ///< Of the turn.
        PhVec3 way{};       ///< Of the point that is there now.
        PhVec3 rotation{};  ///< The axis times the angle.

        /// Of the part that is now at that point.
        PhVec3 getWayOf(const PhVec3& point) const;
    };
    Motion getLastMotion() const;

    /// Makes a broad-phase volume follow this body shape.
    void addVolume(uint16_t volume);
    void removeVolume(uint16_t volume);

private:
    bool wasPutOnAtom() const { return stamp + 1 == changes.managerStamp && formerPose != localPose; }

    SimBodyAtom* atom = nullptr;
    SimShape* shape = nullptr;
    PhPose localPose;
    bool atAtom = false;
    SimStamp stamp = 0;
    SimVolumeSet volumes;
    PhPose formerPose;  ///< Where it was before `stamp` last changed, as its atom sees that now.
};

}  // namespace ph
