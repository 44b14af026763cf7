/*
 * Lists an effector in its scene on construction and takes it out on destruction.
 */
#include "physics/scene/effectors/Effector.h"

#include "physics/scene/Scene.h"

namespace ph {

Effector::Effector(Scene& owningScene) : scene(owningScene) {
    scene.getEffectors().add(*this);
}

Effector::~Effector() {
    scene.getEffectors().remove(*this);
}

}  // namespace ph
