/*
 * Registers the call that writes script text straight to the console output.
 */
#include "base/Log.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterVexilLogWriterBindings() {
    InternalCalls calls("VexilLogWriter");
    calls.AllowInConstructors();
    // Passing the text through "%s" prints a message such as "100%d" as it stands.
    calls.Add("WriteStringToVexilLog", [](const std::string& text) { PrintConsole("%s", text.c_str()); });
}

}  // namespace vexil
