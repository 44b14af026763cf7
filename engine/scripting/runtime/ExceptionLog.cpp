/*
 * Turns an exception thrown by script code into one log entry with message, stack trace and source
 * position. LogMonoException has one managed helper extract the message and raw trace and a second
 * one tidy the trace, and FindSourceLocation then picks the position from the tidied text. The
 * helpers can throw as well, so their exceptions are caught on the spot and do not come back
 * through LogMonoException, which could recurse.
 */
#include "engine/scripting/runtime/ExceptionLog.h"

#include <optional>

#include "base/FileSystem.h"
#include "base/Log.h"
#include "base/text/Strings.h"
#include "base/threads/CurrentThread.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ManagedString.h"
#include "engine/scripting/runtime/ScriptLogCallback.h"
#include "engine/scripting/runtime/StackGuard.h"

namespace vexil {
namespace {

constexpr uint32_t kExceptionMode = kLogScriptException | kLogScriptError | kLogLine;

std::string PostprocessStackTrace(MonoString* trace) {
    MonoMethod* postprocess = GetCommonClasses().postprocessStacktrace;
    // Without the helper or a raw trace, the entry is logged with an empty trace.
    if (!postprocess || GetStringUnits(trace).empty()) return {};

    MonoBoolean strip = true;
    void* arguments[] = {trace, &strip};
    MonoObject* failure = nullptr;
    MonoObject* processed = mono_runtime_invoke(postprocess, nullptr, arguments, &failure);
    if (!failure) return MonoStringToString(reinterpret_cast<MonoString*>(processed));

    PrintConsole("Failed to postprocess stacktrace\n");
    return {};
}

/// A script that aborts the main thread ends only the call that it is in. Otherwise the game would end, without a word.
void KeepMainThreadAlive(MonoObject* exception) {
    constexpr const char* kNamespace = "System.Threading";
    MonoClass* aborted = mono_class_from_name(mono_get_corlib(), kNamespace, "ThreadAbortException");
    if (mono_object_get_class(exception) != aborted || !CurrentThread::IsMain()) return;

    MonoClass* thread = mono_class_from_name(mono_get_corlib(), kNamespace, "Thread");
    MonoObject* failure = nullptr;
    // ResetAbort is static, so no instance is passed; an exception from it is caught in failure
    // and dropped.
    mono_runtime_invoke(mono_class_get_method_from_name(thread, "ResetAbort", 0), nullptr, nullptr, &failure);
}

}  // namespace

void LogMonoException(MonoObject* exception, InstanceID context) {
    // A script has just run here, so the log callback may too.
    const LogDelivery delivery;
    // Comes before the check below, so that an abort is lifted even when the exception is not
    // logged.
    KeepMainThreadAlive(exception);
    if (!IsExceptionWorthLogging()) return;

    MonoString* message = nullptr;
    MonoString* rawTrace = nullptr;
    MonoObject* failure = nullptr;
    // If the helper is missing, both strings stay null, which converts to empty text, and the
    // entry is still written.
    if (MonoMethod* extract = GetCommonClasses().extractStringFromException) {
        void* arguments[] = {exception, &message, &rawTrace};
        mono_runtime_invoke(extract, nullptr, arguments, &failure);
    }
    if (failure) {
        LogError(
            Format("Couldn't extract exception string from exception (another exception of class '%s' was thrown "
                   "while processing the stack trace)",
                   mono_class_get_name(mono_object_get_class(failure))));
        return;
    }

    const std::string trace = PostprocessStackTrace(rawTrace);
    const SourceLocation location = FindSourceLocation(trace, GetCurrentDirectory());
    LogOutput(MonoStringToString(message), trace, MonoStringToString(rawTrace).c_str(), 0, location.file.c_str(),
              location.line, kExceptionMode, context);
}

SourceLocation FindSourceLocation(std::string_view trace, std::string_view dataFolder) {
    constexpr std::string_view kOpening = "(at ";
    std::optional<SourceLocation> first;
    for (size_t at = trace.find(kOpening); at != trace.npos; at = trace.find(kOpening)) {
        // Cuts off what has been searched, so that the next round finds a later location and the
        // loop ends.
        trace.remove_prefix(at + kOpening.size());
        const size_t colon = trace.find(':');
        if (colon == trace.npos) break;

        const SourceLocation location{std::string(trace.substr(0, colon)),
                                      StringToInt(std::string(trace.substr(colon + 1)))};
        const bool isInDataFolder = !first && !dataFolder.empty() && location.file.starts_with(dataFolder);
        if (isInDataFolder || !location.file.starts_with('/')) return location;
        if (!first) first = location;
    }
    return first.value_or(SourceLocation{});
}

}  // namespace vexil
