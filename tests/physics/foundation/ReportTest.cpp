/*
 * Drives reports from PhFoundationReport through the foundation to a logging stream, an assert
 * response or the standard error output, and a second, lower path from LowReportFormatted to a
 * plain callback. The foundation is shared by the whole process: a second create returns the same
 * object. A test therefore has to give up the references and callbacks it installed, or later
 * tests would see them.
 */
#include <gmock/gmock.h>

#include "physics/foundation/LowReport.h"
#include "tests/physics/support/CountingAllocator.h"
#include "tests/physics/support/ReportLog.h"

namespace ph::test {
namespace {

using enum PhErrorCode;
using testing::ElementsAre;

TEST(Foundation, LivesInTheUsersMemoryUntilItsLastReferenceGoes) {
    CountingAllocator allocator;
    PhErrorCode error = kNoError;
    // A wrong version yields null plus an error code and takes no reference, so two releases
    // further down are enough to free everything.
    EXPECT_EQ(FoundationSDKCreate(kPhSdkVersion - 1, nullptr, &allocator, &error), nullptr);
    EXPECT_EQ(error, kInvalidOperation);

    PhFoundationSDK* foundation = FoundationSDKCreate(kPhSdkVersion, nullptr, &allocator, &error);
    EXPECT_EQ(error, kNoError);
    // Asking again hands out the existing object and adds a reference; the null allocator does not
    // replace the first one.
    EXPECT_EQ(FoundationSDKCreate(kPhSdkVersion, nullptr, nullptr), foundation);
    EXPECT_EQ(&foundation->getAllocator(), &allocator);
    foundation->release();
    EXPECT_EQ(allocator.liveBlocks, 1);
    foundation->release();
    EXPECT_EQ(allocator.liveBlocks, 0);
    // Reporting must also work when no foundation exists any more.
    PhFoundationReport(kWarning, "nobody is listening");
}

TEST(Foundation, RoutesEachKindOfReportAndCutsNoMessage) {
    LoggingFoundation foundation;
    for (const size_t length : {159, 160, 5000}) {
        const std::string text(length, 'x');
        PhFoundationReport(kInternalError, "%s", text.c_str());
        EXPECT_THAT(foundation.take(), ElementsAre(Report{kInternalError, text}));
    }

    bool ignore = false;
    ReportOrigin assertion(kAssertion);
    assertion.ignore = &ignore;
    foundation.assertResponse = PhAssertResponse::kIgnore;
    // An assertion's text arrives unformatted, so "raw %d" keeps its placeholder, while the kPrint
    // report below is expanded to "3 shapes".
    PhFoundationReport(assertion, "raw %d", 1);
    PhFoundationReport(kPrint, "%d shapes", 3);
    // The "% s" in this condition would be read as a conversion if the text were used as a format
    // string.
    PhReportAssertFailure("size % sides == 0");
    EXPECT_THAT(foundation.take(), ElementsAre(Report{kAssertion, "raw %d"}, Report{kPrint, "3 shapes"},
                                               Report{kInvalidOperation, "size % sides == 0"}));
    EXPECT_TRUE(ignore);
}

TEST(Foundation, RemembersFirstAndLastCodeUntilRead) {
    LoggingFoundation foundation;
    PhFoundationReport(kInvalidParameter, "first");
    PhFoundationReport(kWarning, "last");
    EXPECT_EQ(foundation.sdk.getFirstError(), kInvalidParameter);
    EXPECT_EQ(foundation.sdk.getLastError(), kWarning);
    // Reading clears only the code that was read: the last code was still there after the first
    // had been fetched.
    EXPECT_EQ(foundation.sdk.getFirstError(), kNoError);
    EXPECT_EQ(foundation.sdk.getLastError(), kNoError);
}

TEST(Foundation, WritesToTheStandardErrorOutputWithoutAStream) {
    LoggingFoundation foundation;
    foundation.sdk.setErrorStream(nullptr);
    testing::internal::CaptureStderr();
    for (int i = 0; i < 3; ++i) PhFoundationReport(kInvalidParameter, "no %s", "radius");
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::MatchesRegex("Physics error: no radius \\(.*ReportTest.cpp:[0-9]+\\)\n"));
    EXPECT_THAT(foundation.take(), testing::IsEmpty());
}

TEST(LowReport, CutsALongText) {
    // Static, so that the lambda can write to it without a capture.
    static std::string received;
    LowSetReportCallback([](int, const char* text) { received = text; });
    LowReportFormatted(3, "%s", std::string(2000, 'x').c_str());
    LowSetReportCallback(nullptr);
    // With the callback removed this text has to vanish; otherwise it would overwrite the 1023
    // characters checked next.
    LowReportFormatted(3, "dropped");
    EXPECT_EQ(received, std::string(1023, 'x'));
}

}  // namespace
}  // namespace ph::test
