#include "physics/dynamics/bodies/SimBodyShape.h"

namespace ph {

void SimBodyShape::init(SimBodyAtom* owningAtom, SimShape& placedShape, const PhPose& pose) {
    atom = owningAtom;
    shape = &placedShape;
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
    localPose = pose;
    atAtom = atom && pose == PhPose();
    stamp = changes.managerStamp;
    changes.contactsAreStale = true;
    volumes.markChanged(changes.changedVolumes);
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
