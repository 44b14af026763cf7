#include "physics/dynamics/bodies/SimBodyShape.h"

#include <utility>

#include "physics/foundation/math/RotationVector.h"

namespace ph {

void SimBodyShape::init(SimBodyAtom* owningAtom, SimShape& placedShape, const PhPose& pose) {
    atom = owningAtom;
    shape = &placedShape;
    localPose = pose;
    trail.clear();
    setLocalPose(pose);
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

void SimBodyShape::setLocalPose(const PhPose& pose) {
    if (std::exchange(stamp, changes.managerStamp) != changes.managerStamp) formerPose = localPose;
    if (pose != localPose) trail.add(changes, localPose);
    localPose = pose;
    atAtom = atom && pose == PhPose();
    changes.contactsAreStale = true;
    volumes.markChanged(changes.changedVolumes);
}

PhVec3 SimBodyShape::getShiftAt(const PhVec3& point, SimStamp managerStamp) const {
    if (!wasPut(managerStamp)) return {};
    const PhPose pose = SimPoseOf(atom) * localPose;
    const PhPose before = getPoseBefore(managerStamp);
    // A ferry that waits would seem to creep by what is rounded.
    return before == pose ? PhVec3() : point - before.transform(pose.inverseTransform(point));
}

PhVec3 SimBodyShape::getTurn(SimStamp managerStamp) const {
    if (!wasPut(managerStamp)) return {};
    return rotationBetween(getPoseBefore(managerStamp).q, (SimPoseOf(atom) * localPose).q);
}

bool SimBodyShape::isOnItsWay() const {
    const auto isOnWay = [this](const SimTrail& ofOne) {
        return ofOne.isOnItsWay(changes.dynamicsStamp, changes.stepsPerUsual);
    };
    return isOnWay(trail) || (atom && isOnWay(atom->getTrail()));
}

PhPose SimBodyShape::getPoseIn(SimStamp dynamicsStamp) const {
    const PhPose& place = trail.getPoseIn(dynamicsStamp, localPose);
    return atom ? atom->getTrail().getPoseIn(dynamicsStamp, atom->getPose()) * place : place;
}

PhVec3 SimBodyShape::getWayIn(SimStamp dynamicsStamp, const PhVec3& place) const {
    return getPoseIn(dynamicsStamp).transform(place) - getPoseIn(dynamicsStamp - 1).transform(place);
}

PhPose SimBodyShape::getPoseBefore(SimStamp managerStamp) const {
    const PhPose* formerAtomPose = atom ? atom->getFormerPose() : nullptr;
    return (formerAtomPose ? *formerAtomPose : SimPoseOf(atom)) * (stamp > managerStamp ? formerPose : localPose);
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
