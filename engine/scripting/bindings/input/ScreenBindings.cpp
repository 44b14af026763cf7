/*
 * Reports the screen's width and height from the screen manager; both may be asked for even in a
 * script's constructor.
 */
#include "engine/host/ScreenManager.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterScreenBindings() {
    InternalCalls calls("Screen");
    calls.AllowInConstructors();
    calls.Add("get_width", [] { return GetScreenManager().GetWidth(); });
    calls.Add("get_height", [] { return GetScreenManager().GetHeight(); });
}

}  // namespace vexil
