#pragma once

#include <functional>

namespace vexil {

/// What other modules do within a frame, each at its place in the order. Any of them may be missing.
struct FrameSteps {
    std::function<void()> atStart = {};          ///< Once the clock has advanced: levels change, and input comes.
    std::function<void()> fixedStep = {};        ///< Between FixedUpdate and the physics step: animation.
    std::function<void()> beforeUpdate = {};     ///< The GUI gets its input.
    std::function<void()> afterUpdate = {};      ///< Animation, before characters walk.
    std::function<void()> afterLateUpdate = {};  ///< Sound and picture catch up with what the scripts did.
    std::function<void()> draw = {};             ///< Calls that wait for the end of the frame wait for one with this.
    std::function<void()> endOfFrame = {};
};

/// Runs a frame: the clock, the scripts' updates, the calls that wait for their moment, the managers' hooks and
/// `steps`, in the order that scripts rely on.
void RunFrame(const FrameSteps& steps);

}  // namespace vexil
