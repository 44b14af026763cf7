/*
 * Registers the script calls of `Debug`, which pass messages and exceptions on to the engine log.
 * A message carries a level that GetLogMode turns into a log mode, and the instance ID of its
 * context object.
 */
#include "base/Log.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/runtime/ExceptionLog.h"

namespace vexil {
namespace {

enum class Level { kLog = 0, kWarning = 1, kError = 2 };

uint32_t GetLogMode(Level level) {
    // Only 0 and 1 are tested, so 2 and any unexpected number from the managed side give
    // kLogScriptError.
    if (level == Level::kLog) return kLogScriptLine;
    return level == Level::kWarning ? kLogScriptWarning : kLogScriptError;
}

}  // namespace

void RegisterDebugBindings() {
    InternalCalls calls("Debug");
    calls.AllowInConstructors();
    calls.Add("Internal_Log", [](Level level, const std::string& message, MonoObject* context) {
        DebugLog(message, kLogFromScript | GetLogMode(level), GetWrapperInstanceID(context));
    });
    calls.Add("LogException", [](MonoObject* exception) { LogMonoException(exception); });
}

}  // namespace vexil
