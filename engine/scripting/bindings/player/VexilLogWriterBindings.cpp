#include "base/Log.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterVexilLogWriterBindings() {
    InternalCalls("VexilLogWriter").Add("WriteStringToVexilLog", [](const std::string& text) {
        PrintConsole("%s", text.c_str());
    });
}

}  // namespace vexil
