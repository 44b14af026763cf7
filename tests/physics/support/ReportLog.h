#pragma once

#include <ostream>
#include <string>
#include <utility>
#include <vector>

#include "physics/foundation/FoundationSDK.h"

namespace ph::test {

struct Report {
    PhErrorCode code;
    std::string message;

    bool operator==(const Report&) const = default;

    friend std::ostream& operator<<(std::ostream& out, const Report& report) {
        return out << static_cast<int>(report.code) << ": " << report.message;
    }
};

/// An output stream that keeps what it is told.
class ReportLog : public PhUserOutputStream {
public:
    void reportError(PhErrorCode code, const char* message, const char*, int) override {
        reports.push_back({code, message});
    }

    PhAssertResponse reportAssertViolation(const char* message, const char*, int) override {
        reports.push_back({PhErrorCode::kAssertion, message});
        return assertResponse;
    }

    void print(const char* message) override { reports.push_back({PhErrorCode::kPrint, message}); }

    /// The reports since the last call.
    std::vector<Report> take() { return std::exchange(reports, {}); }

    PhAssertResponse assertResponse = PhAssertResponse::kContinue;

private:
    std::vector<Report> reports;
};

/// A foundation that reports to itself, for tests of code below the SDK.
class LoggingFoundation : public ReportLog {
public:
    explicit LoggingFoundation(PhUserAllocator* allocator = nullptr)
        : sdk(*FoundationSDKCreate(kPhSdkVersion, this, allocator)) {}
    ~LoggingFoundation() override { sdk.release(); }

    PhFoundationSDK& sdk;
};

}  // namespace ph::test
