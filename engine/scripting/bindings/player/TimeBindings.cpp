#include "engine/scene/time/TimeManager.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterTimeBindings() {
    InternalCalls calls("Time");
    calls.AllowInConstructors();
    calls.Add("get_time", [] { return static_cast<float>(GetTimeManager().GetTime()); });
    calls.Add("get_deltaTime", [] { return GetTimeManager().GetDeltaTime(); });
    calls.Add("get_frameCount", [] { return GetTimeManager().GetFrameCount(); });
    calls.Add("get_realtimeSinceStartup",
              [] { return static_cast<float>(GetTimeManager().GetRealtimeSinceStartup()); });
    calls.Add("set_timeScale", [](float scale) { GetTimeManager().SetTimeScale(scale); });
}

}  // namespace vexil
