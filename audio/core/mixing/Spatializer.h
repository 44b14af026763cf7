#pragma once

#include "base/math/Vector3.h"

using CHIME_VECTOR = vexil::Vector3f;

// How a sound's place changes the way it is heard. Space is left-handed: facing +z with +y up, +x is to the right.

namespace Chime {

struct Listener {
    CHIME_VECTOR position;
    CHIME_VECTOR velocity;  ///< In units per second.
    CHIME_VECTOR forward{0, 0, 1};
    CHIME_VECTOR up{0, 1, 0};
};

struct SpaceSettings {
    float dopplerScale = 1;
    float distanceFactor = 1;  ///< Units per metre.
    float rolloffScale = 1;
};

/// A sound is at full volume within the inside angle, and fades to `outsideVolume` towards the outside angle.
struct Cone {
    float insideAngle = 360;  ///< In degrees, from side to side.
    float outsideAngle = 360;
    float outsideVolume = 1;
};

/// The 3D state of a channel.
struct Emitter {
    CHIME_VECTOR position;
    CHIME_VECTOR velocity;
    CHIME_VECTOR coneOrientation{0, 0, 1};
    Cone cone;
    float minDistance = 1;
    float maxDistance = 10000;
    float dopplerLevel = 1;
    float panLevel = 1;  ///< 1 is wholly 3D; 0 is as if the channel were 2D.
    float spread = 0;    ///< In degrees: 0 is a point, 180 surrounds the listener, 360 swaps the sides.
};

struct Placement {
    float gain = 1;
    float pan = 0;    ///< -1 is left, 1 is right.
    float depth = 0;  ///< -1 is behind, 1 is ahead.
    float pitch = 1;
};

/// Falls with the inverse of the distance, from the minimum distance to the maximum. The sounds of game objects do not
/// use it: their creator installs a `RolloffCallback`, which ends in `AudioSource::GetRolloffGain`.
float getInverseRolloff(const Emitter& emitter, float distance, float rolloffScale);

/// The gain is that of the cone alone: the caller chooses the rolloff.
Placement place(const Emitter& emitter, const Listener& listener, const SpaceSettings& settings);

}  // namespace Chime
