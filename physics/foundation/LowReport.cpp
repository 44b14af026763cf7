/*
 * Formats a report in a stack buffer and passes it to one process-wide callback. The buffer ends
 * with the call, so a callback that keeps the text must copy it.
 */
#include "physics/foundation/LowReport.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>

namespace ph {
namespace {

constexpr int kTextSize = 1024;
constexpr int kInternalErrorCode = 3;

std::atomic<LowReportCallback> installedCallback = nullptr;

}  // namespace

void LowSetReportCallback(LowReportCallback callback) {
    installedCallback = callback;
}

void LowReportFormatted(int code, const char* format, ...) {
    // Loaded once, so the pointer tested is also the one called.
    const LowReportCallback callback = installedCallback;
    if (callback == nullptr) return;

    char text[kTextSize];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof(text), format, arguments);
    va_end(arguments);
    callback(code, text);
}

void LowReportInternalError(const char* text) {
    LowReportFormatted(kInternalErrorCode, "Internal error: %s: \n", text);
}

}  // namespace ph
