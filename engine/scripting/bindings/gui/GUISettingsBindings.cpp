#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {
namespace {

/// From one blink of the text cursor to the next.
constexpr float kCursorFlashSeconds = 2;

}  // namespace

void RegisterGUISettingsBindings() {
    InternalCalls("GUISettings").Add("Internal_GetCursorFlashSpeed", [] { return kCursorFlashSeconds; });
}

}  // namespace vexil
