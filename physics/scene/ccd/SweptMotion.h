#pragma once

#include "physics/foundation/Allocator.h"
#include "physics/foundation/math/Bounds3.h"
#include "physics/foundation/math/Pose.h"

namespace ph {

class Body;

/// A substep's motion is taken as a pure translation and a pure rotation about the centre of mass, one after the other.
enum class CCDPhase : uint8_t { kTranslation, kRotation };

/// The way that a body with a skeleton went in this substep, and how much of it the tests have left to it.
class SweptMotion : public PhAllocateable<> {
public:
    explicit SweptMotion(Body& owner);

    /// The way now starts, and so far ends, where the body stands.
    void restart();
    /// For a body that stops being swept: it also forgets its impacts.
    void rest();

    /// Measures the way from the start to where the substep has put the body.
    void prepareCCDMotion();

    /// Holds the body's shapes, however they are turned, all along the way. Empty while the scene does not sweep.
    PhBounds3 ccdSweptBounds() const;

    /// The order changes with every substep, so that an impact in one phase does not keep a body from the other.
    bool comesFirst(CCDPhase phase) const;
    /// The pose of the centre of mass when the phase begins.
    PhPose getStartPose(CCDPhase phase) const;
    /// A displacement, or an axis times an angle.
    const PhVec3& getMotion(CCDPhase phase) const { return phase == CCDPhase::kRotation ? rotation : translation; }

    /// Whether the motion exceeds the body's threshold. A kinematic body's never does.
    bool isFast(CCDPhase phase) const { return phase == CCDPhase::kRotation ? turnsFast : travelsFast; }
    bool isFast() const { return travelsFast || turnsFast; }

    /// The share of the phase that lies before the earliest impact in it; 1 without one.
    float getPhaseScale(CCDPhase phase) const;

    /// Moves the body back to a fraction of the phase, unless it is kinematic or was stopped earlier already. Its
    /// velocity stays, for the contacts of the next substep to deal with.
    bool clampToImpactTime(CCDPhase phase, float fraction);

    /// A body that is stopped at once for the second time has no contact to slow it. It is sent off along `normal`.
    void pushOutStuckBody(float fraction, const PhVec3& normal);
    bool wasPushedOut() const { return pushedOut; }

private:
    float measureRadius() const;
    void limitRotation();

    Body& body;
    PhPose start;
    PhVec3 translation;
    PhVec3 rotation;
    float radius = 0;              ///< Of the body's shapes around its centre of mass.
    float impactTime = kMaxFloat;  ///< From 0 to 1 in the first phase, and on to 2 in the second.
    bool travelsFast = false;
    bool turnsFast = false;
    bool wasStoppedAtOnce = false;  ///< In the substep before.
    bool pushedOut = false;
};

}  // namespace ph
