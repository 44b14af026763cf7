#pragma once

#include "physics/scene/graph/IndexedList.h"
#include "physics/scene/reports/ContactStream.h"

namespace ph {

class DebugGeometryBuffer;
class RbActor;

/// Stands for "never" where a step stamp is kept.
inline constexpr int32_t kNoStamp = -1;

/// What the shape pairs of two actors gathered in one substep.
struct ActorPairReport {
    MeshContactBuffer contacts;
    PhVec3 normalForceSum;  ///< On the first actor.
    PhVec3 frictionForceSum;
};

/// Shared by all shape pairs of the same two actors: contacts are reported per pair of actors, not of shapes.
class ActorPair {
public:
    ActorPair(RbActor& actor0, RbActor& actor1) : actors{&actor0, &actor1} {}

    RbActor& getActor(int side) const { return *actors[side]; }
    bool involves(const RbActor& actor) const { return actors[0] == &actor || actors[1] == &actor; }

    /// The reports that either actor, their groups or the pair itself ask for.
    PhContactPairFlags notifyFlags() const;

    /// One of its shape pairs began or ceased to touch.
    void countTouch(bool began);
    bool isTouching() const { return touchCount != 0; }

    /// The contact impulse of this substep passed a body's report threshold.
    void markAboveThreshold() { aboveThreshold = true; }

    /// The report of the current substep; empty when first asked for.
    ActorPairReport& getReport();

    /// The events of the current substep. Call once per substep.
    PhContactPairFlags takeTouchEvents();

    /// Draws the contacts that were gathered last, once however many shape pairs ask.
    void visualize(DebugGeometryBuffer& buffer, uint32_t drawingId);

private:
    friend class NPhaseCore;

    int32_t currentStamp() const;

    std::array<RbActor*, 2> actors;
    uint32_t shapePairCount = 0;
    int32_t touchCount = 0;  ///< Of its shape pairs.
    int32_t startTouchStamp = kNoStamp;
    int32_t endTouchStamp = kNoStamp;
    int32_t reportStamp = kNoStamp;
    uint32_t lastDrawingId = 0;
    ListSlot queueSlot;
    bool aboveThreshold = false;
    bool wasAboveThreshold = false;
    ActorPairReport report;
};

}  // namespace ph
