#pragma once

// The messages of the low-level layer. `function` names the `Dyn` function that was called.

namespace ph {

void SimReportInvalidHandle(const char* function);
void SimReportWrongHandleType(const char* function);
void SimReportInternalError(const char* text);
void SimReportUnimplemented(const char* function, const char* what);
void SimReportFluidsUnsupported();
void SimReportNoBroadPhase(const char* function);

}  // namespace ph
