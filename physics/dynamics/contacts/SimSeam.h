#pragma once

#include "physics/dynamics/contacts/SimContactManager.h"

namespace ph {

/// How a body gets from one piece of a level to the next.
///
/// It lies a little deep in the piece that carries it, and after a fall much deeper. So it meets the next one by its
/// side, and would stop as at a wall. But a wall is only a piece that it would also run into if it lay on the surface.
///
/// `SimNarrowPhase::crossSeams` asks one pair after the other. These notes in the pair outlast the step:
/// - `SimContactManager::slideIn`: how the body came from beside. Set by `leaveSideways` as the two meet, which asks it
///   until they part.
/// - `SimContactManager::seamDepth`: how deep the body is in the floor at the foot of a ramp. `cross` sets it for its
///   next call.
/// - `LowPairCache::overshoot`: where the body is to leave the piece. Set by `cross` and `tellOthersOfPassage`, and by
///   `SolidEntry` for a fast body. The contact method follows it in the next step.
/// - `LowPairCache::aside`: which part of that is behind other pieces only. Set by `tellOthersOfPassage`, for one step.
class SimSeam {
public:
    SimSeam(SimContactManager& next, SimThreadContext& thread, const PhVec3& down);

    /// Whether the body would leave the piece by its underside.
    bool leadsDown() const;

    /// Whether the body would leave it by a side, where another piece might stand in its way.
    bool leadsAside() const;

    /// A body that has come through a mesh may be in or below the pieces beside it by the next step. Each then has it
    /// leave by a way that leads out of all.
    void tellOthersOfPassage() const;

    // These need the contacts of all pairs, and `cross` also needs that all have left sideways.

    /// A body that has slid into a wall that stands on the floor has no way out below. A low one that has come deep
    /// into it would be caught between the two, and slide on through one wall after the other. But one that is pressed
    /// down from above must stay there, or it would leave through the walls beside.
    void leaveSideways();

    /// A body that leans on a wall lies a little deep in it, so its thin end gets between that and a floor beside it.
    /// Each would push it into the other, and it would slide down between them. So the floor holds it from below.
    void leaveCrack();

    /// Corrects the contacts, and returns whether there are none left. `next` has just begun to touch, or was at a seam
    /// before.
    bool cross();

private:
    PhVec3 findWay() const;
    PhVec3 findSlideIn() const;
    PhVec3 findOvershoot(const PhVec3& wayOut) const;
    bool isShutBelow() const;
    float measureRoomBelow() const;
    bool isShutBeside(const PhVec3& side) const;
    bool leaveAcross(const PhVec3& shutWay, const PhVec3& refused, float mostDepth = FLT_MAX);
    void stopAtSide(const PhVec3& ahead);
    void replaceContacts(const PhVec3& shift, float mostDepth, float leastDepth = -FLT_MAX);
    float findReach(const SimBodyShape& shape, const PhVec3& axis) const;
    // `wayOut` is how the body would leave the former piece at their deepest contact, `side` the direction for the
    // next.
    bool isBuriedIn(const SimContactManager& former, const PhVec3& wayOut) const;
    bool meetsAnother(const SimContactManager& former, const PhVec3& wayOut, const PhVec3& side);
    bool staysAbove(const SimContactManager& former, const PhVec3& wayOut, const PhVec3& side);
    bool slidesOnto(const SimContactManager& former, const PhVec3& wayOut, const PhVec3& side);
    float measureAlong(const PhVec3& direction, const SimContactManager& pair) const;
    PhVec3 slideAlong(const PhVec3& up) const;
    /// `slack` is how deep the two may be in each other unnoticed, as a share of the depth at rest.
    void findContactsAt(const PhVec3& shift, const SimContactManager& pair, float slack = 1);
    const LowContact& findDeepest() const;
    PhVec3 findWayOfContacts() const;  ///< At the deepest of those that were found last.

    /// Whether the pair is that of the body and a piece of a level.
    bool isOnLevel(const SimContactManager& pair) const;
    const SimBodyShape& ownShapeOf(const SimContactManager& pair) const;
    static bool isSolid(const SimContactManager& pair);
    static PhVec3 findWayOut(const SimContactManager& pair);

    SimContactManager& next;
    SimThreadContext& thread;
    const PhVec3 down;
    const SimBodyAtom* body;
    const bool bodyIsFirst;  ///< For the contact method.
    const float restDepth;
    const float formerDepth;                      ///< Of the body in the next piece, if it was at the seam before.
    const SimContactManager* obstacle = nullptr;  ///< The last that `meetsAnother` has found.
    LowArray<LowContact>& contacts;
};

}  // namespace ph
