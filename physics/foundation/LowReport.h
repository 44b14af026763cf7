#pragma once

namespace ph {

/// Receives the reports of the solver and the contact generators as finished text.
using LowReportCallback = void (*)(int code, const char* text);

/// Null, as at the start, drops the reports.
void LowSetReportCallback(LowReportCallback callback);

/// Formats as printf does, cuts the text to 1023 characters and hands it to the callback.
[[gnu::format(printf, 2, 3)]] void LowReportFormatted(int code, const char* format, ...);

void LowReportInternalError(const char* text);

}  // namespace ph
