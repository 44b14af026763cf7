/*
 * Hands each message that is not silenced to the callback, if that may run on this thread, and
 * then to the console as one composed text. DebugLog goes through LogOutput, while PrintConsole
 * writes straight to the console and heeds neither callback nor silence. The callback, its thread
 * permission and the console writer are atomics shared by all threads; silence is kept per thread.
 */
#include "base/Log.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <utility>

#include "base/text/Strings.h"
#include "base/threads/CurrentThread.h"

namespace vexil {
namespace {

constexpr uint32_t kErrorBits =
    kLogError | kLogFatal | kLogAssemblyError | kLogScriptError | kLogScriptCompileError | kLogStickyError;
constexpr uint32_t kWarningBits = kLogAssemblyWarning | kLogScriptWarning | kLogScriptCompileWarning;

std::atomic<LogCallback> gCallback;
std::atomic<bool> gCallbackRunsOnAnyThread;
std::atomic<ConsoleWriter> gConsoleWriter;
thread_local bool gIsSilent = false;

/// One write for each text, so that the messages of several threads do not interleave.
void WriteConsole(std::string_view text) {
    if (const ConsoleWriter writer = gConsoleWriter) return writer(text);
    std::fwrite(text.data(), 1, text.size(), stdout);
    std::fflush(stdout);
}

std::string ComposeEntry(std::string_view message, const char* fullStack, int errorNumber, const char* file, int line) {
    std::string text(message);
    if (fullStack) text.append("\n").append(fullStack);

    const bool isMultiLine = text.find('\n') != std::string::npos;
    text += isMultiLine ? " \n(" : " (";
    if (errorNumber != 0) text += Format("Error: %d ", errorNumber);
    text += Format("Filename: %s Line: %d)\n", file ? file : "", line);
    if (isMultiLine) text += '\n';
    return text;
}

}  // namespace

LogType LogTypeFromMode(uint32_t mode) {
    // The tests run in order of precedence: a mode with both kLogAssert and kLogError gives
    // kError.
    if (mode & kLogScriptException) return LogType::kException;
    if (mode & kErrorBits) return LogType::kError;
    if (mode & kLogAssert) return LogType::kAssert;
    if (mode & kWarningBits) return LogType::kWarning;
    return LogType::kLog;
}

void LogOutput(std::string_view message, std::string_view shortStack, const char* fullStack, int errorNumber,
               const char* file, int line, uint32_t mode, int /*instanceID*/) {
    if (gIsSilent) return;
    // Lasts through the console write too, so a console writer that logs does not recurse.
    const LogSilence silence;
    const LogCallback callback = gCallback;
    if (callback && (gCallbackRunsOnAnyThread || CurrentThread::IsMain())) {
        callback(std::string(message), std::string(shortStack), LogTypeFromMode(mode));
    }
    WriteConsole(ComposeEntry(message, fullStack, errorNumber, file, line));
}

void DebugLog(std::string_view message, int errorNumber, const char* file, int line, uint32_t mode, int instanceID) {
    LogOutput(message, "", "", errorNumber, file, line, mode, instanceID);
}

void SetLogCallback(LogCallback callback, bool mayRunOnAnyThread) {
    // Stored before the callback, so that a thread that loads the new callback also finds its
    // permission.
    gCallbackRunsOnAnyThread = mayRunOnAnyThread;
    gCallback = callback;
}

LogSilence::LogSilence() : m_WasSilent(std::exchange(gIsSilent, true)) {}

LogSilence::~LogSilence() {
    // Puts back the earlier value, so the end of an inner silence does not end an outer one.
    gIsSilent = m_WasSilent;
}

void PrintConsole(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    if (gConsoleWriter) {
        WriteConsole(VFormat(format, arguments));
    } else {
        std::vfprintf(stdout, format, arguments);
        std::fflush(stdout);
    }
    va_end(arguments);
}

void SetConsoleWriter(ConsoleWriter writer) {
    gConsoleWriter = writer;
}

}  // namespace vexil
