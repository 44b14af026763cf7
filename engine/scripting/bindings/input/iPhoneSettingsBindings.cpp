/*
 * Lets scripts ask for the device generation, set whether the screen can darken, and read or
 * change the orientation, which goes through the screen manager.
 */
#include "engine/host/ScreenManager.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "platform/Device.h"

namespace vexil {

void RegisteriPhoneSettingsBindings() {
    InternalCalls calls("iPhoneSettings");
    calls.Add<&GetDeviceGeneration>("get_generation");
    calls.Add<&SetScreenCanDarken>("set_screenCanDarken");
    calls.Add("get_screenOrientation", [] { return GetScreenManager().GetScreenOrientation(); });
    calls.Add("set_screenOrientation",
              [](ScreenOrientation orientation) { GetScreenManager().SetScreenOrientation(orientation); });
}

}  // namespace vexil
