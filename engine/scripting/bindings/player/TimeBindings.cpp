/*
 * Registers the script calls of `Time`, which read the clock through TimeManager and set the time
 * scale.
 */
#include "engine/scene/time/TimeManager.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterTimeBindings() {
    InternalCalls calls("Time");
    calls.AllowInConstructors();
    // The cast fixes the lambda's return type, so the managed side must declare a float.
    calls.Add("get_time", [] { return static_cast<float>(TimeManager::GetTime()); });
    calls.Add("get_deltaTime", [] { return TimeManager::GetDeltaTime(); });
    calls.Add("get_frameCount", [] { return TimeManager::GetFrameCount(); });
    calls.Add("get_realtimeSinceStartup", [] { return static_cast<float>(TimeManager::GetRealtimeSinceStartup()); });
    calls.Add("set_timeScale", [](float scale) {
        // With no time manager in the context, the new scale is dropped without an error.
        if (GetManagerFromContext(kTimeManagerIndex)) GetTimeManager().SetTimeScale(scale);
    });
}

}  // namespace vexil
