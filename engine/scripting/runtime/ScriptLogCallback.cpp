/*
 * Passes log entries to managed code by two paths. The main thread queues its entries and marks a
 * delivery as due; any other thread calls the handler at once, if the engine's classes have been
 * found.
 */
#include "engine/scripting/runtime/ScriptLogCallback.h"

#include <utility>
#include <vector>

#include "base/threads/CurrentThread.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/runtime/ManagedString.h"
#include "engine/scripting/runtime/MonoRuntime.h"
#include "engine/scripting/runtime/ScriptReading.h"
#include "engine/scripting/runtime/StackGuard.h"

namespace vexil {
namespace {

struct LogEntry {
    std::string message;
    std::string stack;
    LogType type;
};

std::vector<LogEntry> gEntries;  ///< Of the main thread.

void CallHandler(const LogEntry& entry) {
    // The runtime takes a value type by address, and the entry is const, hence the copy.
    LogType type = entry.type;
    CallStaticMonoMethod(GetCommonClasses().callLogCallback,
                         {MonoStringNew(entry.message), MonoStringNew(entry.stack), &type});
}

}  // namespace

void ForwardLogToScripts(const std::string& message, const std::string& stack, LogType type) {
    if (CurrentThread::IsMain()) {
        gEntries.push_back({message, stack, type});
        LogDelivery::s_IsDue = true;
    } else if (GetCommonClasses().callLogCallback) {
        // There the handler cannot reach the scene.
        AttachThreadToMonoRuntime();
        CallHandler({message, stack, type});
    }
}

void DeliverLogToScripts() {
    // Leaves the entries queued and the flag set, so a later delivery tries again.
    if (ScriptReading::IsUnderWay() || !HasRoomForScriptCall()) return;
    LogDelivery::s_IsDue = false;
    const LogSilence silence;
    // The queue is emptied first: an entry added by a handler goes into the new vector and cannot
    // disturb this loop.
    for (const LogEntry& entry : std::exchange(gEntries, {})) CallHandler(entry);
}

}  // namespace vexil
