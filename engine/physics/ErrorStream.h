#pragma once

#include "physics/foundation/Report.h"

namespace vexil {

/// Passes what the physics library has to say on to the log.
class ErrorStream final : public ph::PhUserOutputStream {
public:
    /// Warnings are dropped: they are advice on speed, such as not to move static actors, that games cannot follow.
    void reportError(ph::PhErrorCode code, const char* message, const char* file, int line) override;
    ph::PhAssertResponse reportAssertViolation(const char* message, const char* file, int line) override;
    void print(const char* message) override;
};

}  // namespace vexil
