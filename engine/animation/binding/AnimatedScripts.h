#pragma once

#include <cstddef>
#include <span>

namespace vexil {

class Component;
struct AnimationEvent;

/// What animation needs of script components. The script runtime implements it.
class AnimatedScripts {
public:
    /// Calls the method that the event names, if the script has one.
    virtual void CallEventHandler(Component& script, AnimationEvent& event) = 0;

    /// Stands for the class that the script is of; null without an instance.
    virtual const void* GetClass(Component& script) = 0;

    /// Where the script's instance lies now; empty without one. The collector may move it, so never keep the answer.
    virtual std::span<std::byte> GetInstanceMemory(Component& script) = 0;

protected:
    ~AnimatedScripts() = default;
};

inline AnimatedScripts* gAnimatedScripts = nullptr;

inline void SetAnimatedScripts(AnimatedScripts* scripts) {
    gAnimatedScripts = scripts;
}

/// Null while no script runtime runs.
inline AnimatedScripts* GetAnimatedScripts() {
    return gAnimatedScripts;
}

}  // namespace vexil
