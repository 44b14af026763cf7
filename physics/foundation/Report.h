#pragma once

#include <cstdint>
#include <source_location>

namespace ph {

enum class PhErrorCode : uint32_t {
    kNoError = 0,
    kInvalidParameter = 1,
    kInvalidOperation = 2,  ///< Also a failed internal check.
    kOutOfMemory = 3,
    kInternalError = 4,
    kAssertion = 107,
    kNotice = 205,
    kWarning = 206,
    kPrint = 208,
};

enum class PhAssertResponse { kContinue = 0, kIgnore = 1, kBreak = 2 };

/// Receives everything the library has to say. Calls are serialised and may come from any thread.
class PhUserOutputStream {
public:
    virtual ~PhUserOutputStream() = default;

    virtual void reportError(PhErrorCode code, const char* message, const char* file, int line) = 0;
    virtual PhAssertResponse reportAssertViolation(const char* message, const char* file, int line) = 0;
    virtual void print(const char* message) = 0;
};

/// What kind of report is made and where. It converts from a code, which picks up the caller's position.
struct ReportOrigin {
    ReportOrigin(PhErrorCode errorCode, std::source_location location = std::source_location::current())
        : code(errorCode), where(location) {}

    PhErrorCode code;
    std::source_location where;
    bool* ignore = nullptr;  ///< Assertions only: set when the user never wants to hear of this one again.
};

/// The one way the library reports: `PhFoundationReport(PhErrorCode::kWarning, "%d shapes", count)`.
/// Execution always goes on. Without a foundation the report is dropped.
[[gnu::format(printf, 2, 3)]] void PhFoundationReport(ReportOrigin origin, const char* format, ...);

/// Reports a failed internal check as an invalid operation.
void PhReportAssertFailure(const char* check, std::source_location where = std::source_location::current());

}  // namespace ph
