#pragma once

#include <memory>

#include "physics/scene/joints/Articulations.h"

namespace ph {

class Joint;
class StaticActor;
struct CoreJointDesc;

/// A scene's part in the life of its joints. They belong to whoever created them; the scene knows them through their
/// interactions, and a substep looks only at those that are awake.
class JointSet {
public:
    explicit JointSet(Scene& owningScene) : scene(owningScene) {}

    template <class Kind>
    std::unique_ptr<Kind> create(const CoreJointDesc& desc, const typename Kind::Settings& settings) {
        std::unique_ptr<Kind> joint(new (memoryTagOf(Kind::kType)) Kind(scene, desc));
        joint->loadFromDesc(desc, settings);
        return joint;
    }

    /// Broken ones count, unless they have lost an actor.
    uint32_t getNbJoints() const;

    // One substep, in the order of the calls.
    void updateLowLevel();
    void project();
    void checkBreaks();

    /// A joint that broke and has not been taken yet, the latest first; null when there is none.
    Joint* takeBrokenJoint();

    void visualize(DebugGeometryBuffer& buffer) const;

    // For the joints.

    /// Stands for the world in the scene's graph.
    RbActor& getWorldActor();
    Articulations& getArticulations() { return articulations; }
    void forgetBreak(Joint& joint);

private:
    static PhMemoryTag memoryTagOf(PhJointType type) {
        constexpr uint32_t kFirstTag = 85;
        return PhMemoryTag{kFirstTag + static_cast<uint32_t>(type)};
    }

    Scene& scene;
    StaticActor* worldActor = nullptr;  ///< Made when the first joint needs it.
    Articulations articulations;
    PhArray<Joint*> projectingJoints;  ///< Of the running substep, like the next.
    PhArray<Joint*> breakableJoints;
    PhArray<Joint*> brokenJoints;
};

/// Whether a joint that is whole keeps the two bodies from colliding. Of several, the first one found decides.
bool jointDisablesCollision(const Body& a, const Body& b);

}  // namespace ph
