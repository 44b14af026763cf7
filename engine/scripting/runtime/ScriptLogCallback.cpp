#include "engine/scripting/runtime/ScriptLogCallback.h"

#include "base/threads/CurrentThread.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/DestructionHold.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/runtime/ManagedString.h"
#include "engine/scripting/runtime/MonoRuntime.h"
#include "engine/scripting/runtime/ScriptReading.h"

namespace vexil {

void ForwardLogToScripts(const std::string& message, const std::string& stack, LogType type) {
    MonoMethod* callback = GetCommonClasses().callLogCallback;
    if (!callback) return;
    AttachThreadToMonoRuntime();
    // The engine logs from anywhere.
    const DestructionHold hold;
    // On the main thread the handler may still use the scene.
    const ScriptReading reading(ScriptReading::IsUnderWay() && !CurrentThread::IsMain());
    CallStaticMonoMethod(callback, {MonoStringNew(message), MonoStringNew(stack), &type});
}

}  // namespace vexil
