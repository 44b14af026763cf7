#pragma once

#include <cstdint>
#include <source_location>
#include <string>
#include <string_view>

namespace vexil {

/// The bits of a message's mode. They say who reports it and decide its LogType.
enum LogMode : uint32_t {
    kLogError = 0x1,
    kLogAssert = 0x2,
    kLogLine = 0x4,
    kLogFatal = 0x10,
    kLogAssemblyError = 0x40,
    kLogAssemblyWarning = 0x80,
    kLogScriptError = 0x100,
    kLogScriptWarning = 0x200,
    kLogScriptLine = 0x400,
    kLogScriptCompileError = 0x800,
    kLogScriptCompileWarning = 0x1000,
    kLogStickyError = 0x2000,
    kLogFromScript = 0x4000,
    kLogReportBug = 0x8000,
    kLogScriptException = 0x20000,

    kLogFatalError = kLogError | kLogFatal | kLogReportBug,
};

/// The severity that the log callback sees.
enum class LogType : int32_t { kError = 0, kAssert = 1, kWarning = 2, kLog = 3, kException = 4 };

LogType LogTypeFromMode(uint32_t mode);

/// The sink that every message passes: tells the callback, then prints the message with its file and line.
/// `shortStack` goes to the callback; `fullStack`, unless null, is printed below the message. Any thread may log. A
/// message logged from inside the callback is dropped. `instanceID` names the object concerned, 0 for none.
void LogOutput(std::string_view message, std::string_view shortStack, const char* fullStack, int errorNumber,
               const char* file, int line, uint32_t mode, int instanceID = 0);

/// Logs a message that has no stack trace, on behalf of another place.
void DebugLog(std::string_view message, int errorNumber, const char* file, int line, uint32_t mode, int instanceID = 0);

/// Logs a message from the calling line.
inline void DebugLog(std::string_view message, uint32_t mode, int instanceID = 0,
                     std::source_location where = std::source_location::current()) {
    DebugLog(message, 0, where.file_name(), static_cast<int>(where.line()), mode, instanceID);
}

inline void LogError(std::string_view message, int instanceID = 0,
                     std::source_location where = std::source_location::current()) {
    DebugLog(message, kLogError, instanceID, where);
}

inline void LogWarning(std::string_view message, int instanceID = 0,
                       std::source_location where = std::source_location::current()) {
    DebugLog(message, kLogScriptWarning, instanceID, where);
}

inline void LogInfo(std::string_view message, int instanceID = 0,
                    std::source_location where = std::source_location::current()) {
    DebugLog(message, kLogLine, instanceID, where);
}

using LogCallback = void (*)(const std::string& message, const std::string& stack, LogType type);

/// Installs the one log callback, or removes it when null. Unless it `mayRunOnAnyThread`, it sees only the main
/// thread's messages.
void SetLogCallback(LogCallback callback, bool mayRunOnAnyThread);

/// While one lives, the messages of its thread are dropped, as they are inside the callback. It is for a callback that
/// puts its work off.
class LogSilence {
public:
    LogSilence();
    LogSilence(const LogSilence&) = delete;
    ~LogSilence();

private:
    bool m_WasSilent;
};

/// Writes plain text to the console, without file, line or callback.
void PrintConsole(const char* format, ...) __attribute__((format(printf, 1, 2)));

using ConsoleWriter = void (*)(std::string_view text);

/// Sends console text to `writer` in place of standard output; null goes back to standard output.
void SetConsoleWriter(ConsoleWriter writer);

}  // namespace vexil
