#pragma once

// Questions about one side of a joint, which is a body or null for the world.

#include "physics/scene/Scene.h"
#include "physics/scene/joints/JointRow.h"

namespace ph {

inline bool BodyIsFixed(const Body* body) {
    return body == nullptr || body->isKinematic();
}

inline PhPose massPoseOf(const Body* body) {
    return body ? body->getComPose() : PhPose();
}

inline PhPose actorPoseOf(const Body* body, PoseView view = PoseView::kStep) {
    return body ? body->getActorPose(view) : PhPose();
}

inline PhVec3 pointVelocityOf(const Body* body, const PhVec3& point) {
    return body ? body->getStepPointVelocity(point) : PhVec3();
}

/// Names the two sides in the description of a low-level constraint.
template <class Desc>
void describeSides(const Scene& scene, const BodyPair& bodies, Desc& desc) {
    PhConstraintDominance dominance;
    if (bodies[0] && bodies[1]) {
        dominance =
            scene.getPairFilter().getDominanceGroupPair(bodies[0]->getDominanceGroup(), bodies[1]->getDominanceGroup());
    }
    desc.atom0 = bodies[0] ? bodies[0]->getAtom() : kDynNoHandle;
    desc.atom1 = bodies[1] ? bodies[1]->getAtom() : kDynNoHandle;
    desc.dominance0 = dominance.dominance0;
    desc.dominance1 = dominance.dominance1;
}

}  // namespace ph
