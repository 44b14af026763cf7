/*
 * Corrects jointed bodies group by group, from a well-held root outward. `project` looks up each
 * joint's set, building it on first use, and walks its nodes in order. `setIndexByActorId` leads
 * from a body to its set and also marks bodies as visited while a tree grows. Sets are reused
 * through `setIndices`, and `dissolve` has to be called when a group changes, since a kept tree is
 * not checked again.
 */
#include "physics/scene/joints/Articulations.h"

#include "physics/scene/Parameters.h"
#include "physics/scene/joints/Joint.h"
#include "physics/scene/joints/JointSides.h"

namespace ph {
namespace {

bool projects(const Joint* joint) {
    return joint != nullptr && joint->getProjectionMode() != PhProjectionMode::kNone;
}

// The other body is passed on unchecked, so a visitor must ask `BodyIsFixed` before using it.
template <class Visitor>
void forEachWholeJoint(const Body& body, Visitor visit) {
    for (const FwInteraction* interaction : body.getInteractions()) {
        if (interaction->getType() != InteractionType::kJoint) continue;
        if (Joint& joint = jointOf(*interaction); !joint.isBroken()) visit(joint, joint.getOtherBody(body));
    }
}

/// How good a root a body would make.
struct RootCandidate {
    Body* body = nullptr;
    Joint* jointToFixed = nullptr;
    uint32_t score = 0;
};

// One projecting joint to something fixed and two to dynamic bodies score 100100 + 2000 = 102100,
// well above five dynamic ties with 5000.
RootCandidate judgeAsRoot(Body& body) {
    constexpr uint32_t kTiedToFixed = 100000;
    constexpr uint32_t kTiedToDynamic = 1000;
    constexpr uint32_t kProjectsFromFixed = 100;

    RootCandidate candidate{&body};
    forEachWholeJoint(body, [&](Joint& joint, const Body* other) {
        if (!BodyIsFixed(other)) {
            candidate.score += kTiedToDynamic;
            return;
        }
        candidate.score += kTiedToFixed + (projects(&joint) ? kProjectsFromFixed : 0);
        // Replaced until a projecting joint is found, so the first such joint stays; if none
        // projects, the last one does.
        if (!projects(candidate.jointToFixed)) candidate.jointToFixed = &joint;
    });
    return candidate;
}

}  // namespace

void Articulations::project(std::span<Joint* const> joints) {
    // Raised before use, because a new set starts with 0 and would otherwise count as already
    // projected.
    ++pass;
    for (const Joint* joint : joints) {
        const BodyPair& bodies = joint->getBodies();
        ArticulationSet& set = findOrBuildSet(*bodies[BodyIsFixed(bodies[0]) ? 1 : 0]);
        if (std::exchange(set.projectedInPass, pass) == pass) continue;
        for (const ArticulationNode& node : set.nodes) {
            if (projects(node.joint) && node.body->isActive() && !node.body->isKinematic())
                node.joint->project(*node.body);
        }
    }
}

uint32_t& Articulations::setIndexOf(const Body& body) {
    if (body.getActorId() >= setIndexByActorId.size()) setIndexByActorId.resize(body.getActorId() + 1, kNoSet);
    return setIndexByActorId[body.getActorId()];
}

Articulations::ArticulationSet& Articulations::findOrBuildSet(Body& body) {
    if (setIndexOf(body) != kNoSet) return sets[setIndexOf(body)];

    const uint32_t index = setIndices.acquire();
    // Relies on the pool handing out either a used number or the next one in sequence.
    if (index == sets.size()) sets.emplace_back();

    // A tree from any body finds the group, and with it the root of the tree to keep.
    growTree(index, {&body, nullptr, nullptr});
    RootCandidate root;
    for (const ArticulationNode& node : sets[index].nodes) {
        if (const RootCandidate candidate = judgeAsRoot(*node.body); candidate.score > root.score) root = candidate;
    }
    // `growTree` passes over bodies that have a set, so without this the second tree would stay
    // empty.
    emptySet(index);
    growTree(index, {root.body, nullptr, root.jointToFixed});
    return sets[index];
}

void Articulations::growTree(uint32_t setIndex, const ArticulationNode& root) {
    pendingNodes.assign({root});
    while (!pendingNodes.empty()) {
        const ArticulationNode node = pendingNodes.back();
        pendingNodes.pop_back();
        // Tested on removal, as a body may wait several times. If A, B and C form a loop, A enters
        // B and C, C is taken first and enters B again, and B becomes C's child; the joint from A
        // to B is left out.
        if (setIndexOf(*node.body) != kNoSet) continue;
        setIndexOf(*node.body) = setIndex;
        sets[setIndex].nodes.push_back(node);
        forEachWholeJoint(*node.body, [&](Joint& joint, Body* other) {
            if (!BodyIsFixed(other)) pendingNodes.push_back({other, node.body, &joint});
        });
    }
}

void Articulations::emptySet(uint32_t setIndex) {
    for (const ArticulationNode& node : sets[setIndex].nodes) setIndexOf(*node.body) = kNoSet;
    sets[setIndex].nodes.clear();
}

void Articulations::dissolve(const BodyPair& bodies) {
    for (const Body* body : bodies) {
        const uint32_t index = body && !sets.empty() ? setIndexOf(*body) : kNoSet;
        if (index == kNoSet) continue;
        // Resets the index of every member, so if both bodies share a set, the second finds none
        // and the number is released once.
        emptySet(index);
        setIndices.release(index);
    }
}

void Articulations::visualize(DebugGeometryBuffer& buffer) const {
    constexpr uint32_t kRootColor = 0xFF0000;
    constexpr uint32_t kLinkColor = 0x00A000;

    const float size = sdkParameters.getDrawingSize(PhParameter::kVisualizeArticulations);
    if (size == 0) return;
    for (const ArticulationSet& set : sets) {
        if (set.nodes.empty() || !set.nodes.front().body->getBodyFlags().has(PhBodyFlag::kDrawDebug)) continue;
        const PhPose& root = set.nodes.front().body->getComPose();
        for (int axis = 0; axis < 3; ++axis)
            buffer.addLine(root.p, root.transform(PhVec3::unitAxis(axis) * size), kRootColor);
        // Skips the root, which has no parent; the test above ensures that there is one.
        for (const ArticulationNode& node : std::span(set.nodes).subspan(1)) {
            buffer.addLine(node.body->getComPose().p, node.parent->getComPose().p, kLinkColor);
        }
    }
}

}  // namespace ph
