/*
 * Works out from the places and velocities of an emitter and a listener how a sound is heard, and
 * keeps no state. `place` finds the unit vector from listener to emitter once, and the cone gain,
 * pan, depth and Doppler pitch all follow from it. The inverse rolloff stands apart.
 */
#include "audio/core/mixing/Spatializer.h"

#include <algorithm>
#include <cmath>

#include "base/math/Scalar.h"

namespace Chime {
namespace {

constexpr float kSpeedOfSound = 340;  // Metres per second.
/// Of the speed of sound. Something that jumps across the scene must not stop or reverse its sound.
constexpr float kMaxDopplerSpeed = 0.5f;

float getConeGain(const Emitter& emitter, const CHIME_VECTOR& towardsListener) {
    const Cone& cone = emitter.cone;
    if (cone.outsideVolume == 1 || towardsListener == CHIME_VECTOR::kZero) return 1;

    // Rounding can carry the product just past 1, where `acos` would give NaN.
    const float cosine = std::clamp(Dot(NormalizeSafe(emitter.coneOrientation), towardsListener), -1.0f, 1.0f);
    // The cone's angles run from side to side, so 45 degrees off the axis count as 90, halfway
    // between 60 and 120.
    const float angle = 2 * vexil::Rad2Deg(std::acos(cosine));
    if (angle <= cone.insideAngle) return 1;
    if (angle >= cone.outsideAngle) return cone.outsideVolume;
    return vexil::Lerp(1, cone.outsideVolume, (angle - cone.insideAngle) / (cone.outsideAngle - cone.insideAngle));
}

float getDopplerPitch(const Emitter& emitter, const Listener& listener, const SpaceSettings& settings,
                      const CHIME_VECTOR& towardsEmitter) {
    const float scale = settings.dopplerScale * emitter.dopplerLevel / (kSpeedOfSound * settings.distanceFactor);
    const auto along = [&](const CHIME_VECTOR& velocity) {
        return std::clamp(Dot(velocity, towardsEmitter) * scale, -kMaxDopplerSpeed, kMaxDopplerSpeed);
    };
    // An emitter that recedes at a tenth of the speed of sound gives 1 / 1.1, about 0.91. The
    // clamps keep the pitch between 1/3 and 3.
    return (1 + along(listener.velocity)) / (1 + along(emitter.velocity));
}

}  // namespace

float getInverseRolloff(const Emitter& emitter, float distance, float rolloffScale) {
    // With a minimum of 2, a distance of 6 and a scale of 1, the gain is 2 / 6.
    const float excess = (std::min(distance, emitter.maxDistance) - emitter.minDistance) * rolloffScale;
    return excess > 0 ? emitter.minDistance / (emitter.minDistance + excess) : 1;
}

Placement place(const Emitter& emitter, const Listener& listener, const SpaceSettings& settings) {
    const CHIME_VECTOR towardsEmitter = NormalizeSafe(emitter.position - listener.position);
    const CHIME_VECTOR right = NormalizeSafe(Cross(listener.up, listener.forward));
    const float focus = std::cos(vexil::Deg2Rad(emitter.spread / 2));
    return {
        .gain = getConeGain(emitter, -towardsEmitter),
        .pan = Dot(towardsEmitter, right) * focus,
        .depth = Dot(towardsEmitter, NormalizeSafe(listener.forward)) * focus,
        .pitch = getDopplerPitch(emitter, listener, settings, towardsEmitter),
    };
}

}  // namespace Chime
