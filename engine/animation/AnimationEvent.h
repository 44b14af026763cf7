#pragma once

#include <string>

#include "engine/object/PPtr.h"

namespace vexil {

class AnimationState;
class Component;

/// A call that a clip makes to the scripts of its game object when playback passes a time. The method takes nothing,
/// or whichever one of the parameters has its type.
struct AnimationEvent {
    float time = 0;  ///< Seconds.
    std::string functionName;
    std::string data;  ///< The string parameter.
    PPtr<Object> objectReferenceParameter;
    float floatParameter = 0;
    int32_t intParameter = 0;
    int32_t messageOptions = 0;             ///< Stored, but a missing receiver is never an error.
    AnimationState* stateSender = nullptr;  ///< Set only in the copy that a running handler sees.

    static const char* GetTypeString() { return "AnimationEvent"; }

    template <class TransferFunction>
    void Transfer(TransferFunction& transfer) {
        transfer.Transfer(time, "time");
        transfer.Transfer(functionName, "functionName");
        transfer.Transfer(data, "data");
        transfer.Transfer(objectReferenceParameter, "objectReferenceParameter");
        transfer.Transfer(floatParameter, "floatParameter");
        transfer.Transfer(intParameter, "intParameter");
        transfer.Transfer(messageOptions, "messageOptions");
    }
};

/// Hands the event to every script beside `animation`, unless that is gone or inactive. It takes a copy because a
/// handler may destroy anything, the clip included.
void FireAnimationEvent(AnimationEvent event, AnimationState& state, PPtr<Component> animation);

}  // namespace vexil
