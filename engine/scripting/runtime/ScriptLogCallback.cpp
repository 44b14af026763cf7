#include "engine/scripting/runtime/ScriptLogCallback.h"

#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/runtime/ManagedString.h"
#include "engine/scripting/runtime/MonoRuntime.h"

namespace vexil {
namespace {

/// Never nested: the log drops what is logged from its callback.
thread_local bool gIsInsideCallback = false;

}  // namespace

void ForwardLogToScripts(const std::string& message, const std::string& stack, LogType type) {
    MonoMethod* callback = GetCommonClasses().callLogCallback;
    if (!callback) return;
    AttachThreadToMonoRuntime();
    gIsInsideCallback = true;
    CallStaticMonoMethod(callback, {MonoStringNew(message), MonoStringNew(stack), &type});
    gIsInsideCallback = false;
}

bool IsInsideScriptLogCallback() {
    return gIsInsideCallback;
}

}  // namespace vexil
