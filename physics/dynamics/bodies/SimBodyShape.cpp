#include "physics/dynamics/bodies/SimBodyShape.h"

#include <utility>

#include "physics/foundation/math/RotationVector.h"

namespace ph {

void SimBodyShape::init(SimBodyAtom* owningAtom, SimShape& placedShape, const PhPose& pose) {
    atom = owningAtom;
    shape = &placedShape;
    setLocalPose(pose);
    formerPose = pose;
}

void SimBodyShape::detachVolumes() {
    while (!volumes.indices().empty()) removeVolume(volumes.indices().front());
}

void SimBodyShape::setAtom(SimBodyAtom* newAtom) {
    for (const uint16_t volume : volumes.indices()) {
        if (atom) atom->volumes.remove(volume);
        if (newAtom) newAtom->volumes.add(volume);
    }
    atom = newAtom;
    setLocalPose(localPose);
}

void SimBodyShape::setLocalPose(const PhPose& pose, DynShift shift) {
    if (std::exchange(stamp, changes.managerStamp) != changes.managerStamp) formerPose = localPose;
    if (shift == DynShift::kMass) {
        // Rounding must not make a shape that has stayed where it is seem to have moved.
        formerPose = formerPose == localPose ? pose : pose * localPose.inverseTimes(formerPose);
    }
    localPose = pose;
    atAtom = atom && pose == PhPose();
    changes.contactsAreStale = true;
    volumes.markChanged(changes.changedVolumes);
}

// A script may turn it by any angle, so the way of a point is a chord, and not the angle times the arm.
PhVec3 SimBodyShape::Motion::getWayOf(const PhVec3& point) const {
    const PhVec3 arm = point - center;
    return way + arm - turnedBy(PhQuat(), -rotation).rotate(arm);
}

SimBodyShape::Motion SimBodyShape::getLastMotion() const {
    Motion motion;
    if (atom) {
        const auto& [way, rotation] = atom->getLastMotion();
        motion = {atom->getPose().p, way, rotation};
    }
    if (!wasPutOnAtom()) return motion;
    const PhPose pose = SimPoseOf(atom) * localPose;
    const PhPose before = SimPoseOf(atom) * formerPose;
    return {pose.p, motion.getWayOf(pose.p) + pose.p - before.p, motion.rotation + rotationBetween(before.q, pose.q)};
}

void SimBodyShape::addVolume(uint16_t volume) {
    volumes.add(volume);
    shape->volumes.add(volume);
    if (atom) atom->volumes.add(volume);
}

void SimBodyShape::removeVolume(uint16_t volume) {
    volumes.remove(volume);
    shape->volumes.remove(volume);
    if (atom) atom->volumes.remove(volume);
}

}  // namespace ph
