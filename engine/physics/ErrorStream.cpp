/*
 * Routes the physics library's output to the log: errors other than warnings, violated asserts,
 * after which the library is told to continue, and plain messages.
 */
#include "engine/physics/ErrorStream.h"

#include "base/Log.h"

namespace vexil {

void ErrorStream::reportError(ph::PhErrorCode code, const char* message, const char* file, int line) {
    if (code != ph::PhErrorCode::kWarning) DebugLog(message, 0, file, line, kLogError);
}

ph::PhAssertResponse ErrorStream::reportAssertViolation(const char* message, const char* file, int line) {
    DebugLog(message, 0, file, line, kLogAssert);
    return ph::PhAssertResponse::kContinue;
}

void ErrorStream::print(const char* message) {
    LogInfo(message);
}

}  // namespace vexil
