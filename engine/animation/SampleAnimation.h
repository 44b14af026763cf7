#pragma once

#include "engine/animation/curves/WrapMode.h"

namespace vexil {

class AnimationClip;
class GameObject;

/// Puts a hierarchy into the pose that a clip has at `time`, without an `Animation` and without events. It looks every
/// property up anew, which is too slow for playback.
void SampleAnimation(GameObject& gameObject, const AnimationClip& clip, float time, WrapMode wrapMode);

}  // namespace vexil
