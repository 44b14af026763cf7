/*
 * Measures the rope once per update and builds the motor's rows and the rope's own row from that
 * one measurement. The rope row joins both bodies, while each motor row drives one body alone.
 * Slack is what remains of the rope's length, and is negative when the rope is overstretched.
 */
#include "physics/scene/joints/kinds/PulleyJoint.h"

namespace ph {
namespace {

constexpr size_t kRopeRow = 0;
constexpr size_t kFirstMotorRow = 1;

}  // namespace

void PulleyJoint::createLowLevel() {
    const Rope rope = measureRope();
    if (settings.flags.has(PhPulleyFlag::kMotor)) updateMotor(rope);
    updateRope(rope);
}

PulleyJoint::Rope PulleyJoint::measureRope() const {
    const std::array anchors{getWorldAnchor(0), getWorldAnchor(1)};
    PhVec3 up0 = settings.pulley[0] - anchors[0];
    PhVec3 up1 = settings.pulley[1] - anchors[1];
    const float length0 = up0.unitize();
    const float length1 = up1.unitize();
    // Side 1 counts by the ratio, in length as in pull. With a rope of 10, a ratio of 2 and
    // lengths of 3 and 4, the slack is 10 - (3 + 8) = -1.
    return {anchors, {up0, up1 * -settings.ratio}, length0, settings.distance - (length0 + settings.ratio * length1)};
}

void PulleyJoint::updateMotor(const Rope& rope) {
    const auto& [velocity, maxForce, freeSpin] = settings.motor;
    const float sign = velocity >= 0 ? 1.0f : -1.0f;

    // The motor slows down over the last tenth of the rope.
    const float brakingLength = 0.1f * settings.distance;
    const float left = std::max(velocity >= 0 ? rope.length0 : settings.distance - rope.length0, 0.0f);
    // With a rope of 10, braking starts at 1, and with 0.25 left the speed is a quarter. `left` is
    // not negative, so the division happens only if `brakingLength` is above zero.
    const float speed = std::fabs(velocity) * (left < brakingLength ? left / brakingLength : 1);
    const float error = freeSpin ? 0 : sign * rope.slack / 2;

    for (const int side : {0, 1}) {
        // A side held by the world has nothing to drive.
        if (!getBodies()[side]) continue;
        BodyPair alone{};
        alone[side] = getBodies()[side];
        setRow(kFirstMotorRow + side, alone,
               {.kind = DynCustomKind::kLinear,
                .points = rope.anchors,
                .directions = {rope.directions[0] * sign, rope.directions[1] * -sign},
                .error = side == 0 ? error : -error,
                .targetVelocity = speed,
                .minImpulse = freeSpin && sign > 0 ? 0 : -maxForce,
                .maxImpulse = freeSpin && sign < 0 ? 0 : maxForce,
                .canBreak = false});
    }
}

void PulleyJoint::updateRope(const Rope& rope) {
    const float error = settings.stiffness * rope.slack;
    const bool pulls = error < 0;
    const bool pushes = error > 0 && settings.flags.has(PhPulleyFlag::kRigid);
    // A slack rope carries no load unless it is rigid, and one that fits exactly needs no row
    // either.
    if (!pulls && !pushes) return releaseRow(kRopeRow);

    const float maxForce = getCommonSettings().maxForce;
    setRow(kRopeRow, {.kind = DynCustomKind::kLinear,
                      .points = rope.anchors,
                      .directions = rope.directions,
                      .error = error,
                      .minImpulse = pushes ? -maxForce : 0,
                      .maxImpulse = pulls ? maxForce : 0});
}

}  // namespace ph
