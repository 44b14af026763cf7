#include "engine/scripting/runtime/ScriptLogCallback.h"

#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/DestructionHold.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/runtime/ManagedString.h"
#include "engine/scripting/runtime/MonoRuntime.h"

namespace vexil {

void ForwardLogToScripts(const std::string& message, const std::string& stack, LogType type) {
    MonoMethod* callback = GetCommonClasses().callLogCallback;
    if (!callback) return;
    AttachThreadToMonoRuntime();
    // The engine logs from anywhere.
    const DestructionHold hold;
    CallStaticMonoMethod(callback, {MonoStringNew(message), MonoStringNew(stack), &type});
}

}  // namespace vexil
