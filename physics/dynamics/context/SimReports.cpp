/*
 * Words the errors of the low-level layer and passes them to the foundation's reporter. All but
 * the internal error get a code here and, where a function is given, its name.
 */
#include "physics/dynamics/context/SimReports.h"

#include "physics/foundation/LowReport.h"

namespace ph {
namespace {

// A code can serve two messages: with `kInvalidHandle`, only the text tells an invalid handle from
// one of the wrong type.
enum ReportCode : int { kInvalidHandle = 1, kUnsupported = 4, kInvalidContext = 5 };

}  // namespace

void SimReportInvalidHandle(const char* function) {
    LowReportFormatted(kInvalidHandle, "Invalid Handle: %s\n", function);
}

void SimReportWrongHandleType(const char* function) {
    LowReportFormatted(kInvalidHandle, "Invalid handle/type combination: %s\n", function);
}

void SimReportInternalError(const char* text) {
    LowReportInternalError(text);
}

void SimReportUnimplemented(const char* function, const char* what) {
    LowReportFormatted(kUnsupported, "Unimplemented Function: %s: %s\n", function, what);
}

void SimReportFluidsUnsupported() {
    LowReportFormatted(kUnsupported, "Fluids are not supported on this platform\n");
}

void SimReportNoBroadPhase(const char* function) {
    LowReportFormatted(kInvalidContext, "Invalid Context set: %s\n", function);
}

}  // namespace ph
