#pragma once

#include "physics/scene/graph/CoreInteraction.h"

namespace ph {

class Joint;

/// A joint's edge in the scene's graph, from its construction to its destruction. A side that is the world is the
/// scene's world actor.
class JointInteraction final : public CoreInteraction {
public:
    JointInteraction(Joint& owner, RbActor& actor0, RbActor& actor1);
    ~JointInteraction();

    Joint& getJoint() const { return joint; }

    /// The dominance or the kinematic flag of a side may have changed.
    void updateState() override;
    /// One of the actors is leaving.
    void release() override;

    /// Decides whether the two sides sleep and wake together.
    void updateIslandLink();

private:
    void onDeactivate() override;
    void onActorActivityChanged() override { updateIslandLink(); }

    Joint& joint;
};

/// The joint of an interaction whose type is `InteractionType::kJoint`.
inline Joint& jointOf(const FwInteraction& interaction) {
    return static_cast<const JointInteraction&>(interaction).getJoint();
}

}  // namespace ph
