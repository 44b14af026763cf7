#pragma once

#include <span>

#include "physics/foundation/Allocator.h"
#include "physics/foundation/containers/IdPool.h"
#include "physics/scene/joints/JointRow.h"
#include "physics/scene/joints/JointSettings.h"

namespace ph {

class DebugGeometryBuffer;
class Joint;
class RbActor;

/// The order in which joints are projected. The dynamic bodies that joints tie together form a group, and a spanning
/// tree of the group leads from the body that is held most firmly to the free ends. Each joint then moves only the
/// body further out, so that no correction undoes an earlier one. A joint that closes a loop is left to the solver.
///
/// A group's tree is built when one of its joints first needs it, and kept until the group changes.
class Articulations {
public:
    /// Projects the groups of these joints, once each. The joints are effective.
    void project(std::span<Joint* const> joints);

    /// Drops the trees that the bodies are in.
    void dissolve(const BodyPair& bodies);

    void visualize(DebugGeometryBuffer& buffer) const;

private:
    struct ArticulationNode {
        Body* body;
        Body* parent;  ///< Null for the root.
        Joint* joint;  ///< To the parent, or from the root to something fixed; there may be no such joint.
    };

    struct ArticulationSet {
        PhArray<ArticulationNode> nodes;  ///< Parents before their children; empty while it is unused.
        uint64_t projectedInPass = 0;
    };

    static constexpr uint32_t kNoSet = UINT32_MAX;

    uint32_t& setIndexOf(const Body& body);
    ArticulationSet& findOrBuildSet(Body& body);
    /// Lists the root's group depth first, and enters its bodies as those of the set.
    void growTree(uint32_t setIndex, const ArticulationNode& root);
    void emptySet(uint32_t setIndex);

    PhArray<ArticulationSet> sets;
    PhIdPool setIndices;
    PhArray<uint32_t> setIndexByActorId;
    PhArray<ArticulationNode> pendingNodes;
    uint64_t pass = 0;
};

}  // namespace ph
