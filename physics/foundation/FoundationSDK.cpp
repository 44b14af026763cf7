/*
 * Keeps the single foundation object alive while it has references or observers, and carries
 * reports from the variadic entry points to the user's stream or the standard error output. A
 * report takes the instance's lock, records its code, is formatted where its kind needs it and
 * then reaches the stream. Every successful create call needs one matching release. The instance
 * pointer and the reference count are plain variables, so callers must serialise creation and
 * release with each other and with reports. The stack budgets live outside the object and keep
 * their values when it goes.
 */
#include "physics/foundation/FoundationSDK.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <functional>
#include <string_view>
#include <utility>

#include "physics/foundation/Observable.h"
#include "physics/foundation/threads/Mutex.h"

namespace ph {
namespace {

constexpr uint32_t kDefaultStackBudget = 32768;
constexpr size_t kShortMessageSize = 160;
constexpr size_t kLongestMessage = 1310720;

std::atomic<uint32_t> queryBudget = kDefaultStackBudget;
std::atomic<uint32_t> sweepBudget = kDefaultStackBudget;

/// A formatted text that touches the allocator only when it is long.
class Message {
public:
    // Tries the fixed buffer first. `vsnprintf` returns the length of the whole text, so 159
    // characters stay in the buffer, while 160 leave no room for the terminator and take the long
    // path. The first try reads a copy, because a second pass needs the arguments unread.
    Message(const char* format, va_list arguments) {
        va_list firstTry;
        va_copy(firstTry, arguments);
        const int length = std::vsnprintf(shortText, sizeof(shortText), format, firstTry);
        va_end(firstTry);
        // The cast keeps the comparison signed: a negative result, which reports a formatting
        // error, also ends here instead of turning into a huge size.
        if (length < static_cast<int>(sizeof(shortText))) return;

        // One more byte holds the terminator: a text of 200 characters gets 201 bytes. Longer
        // texts than the limit are cut by the second call.
        longText.resize(std::min(static_cast<size_t>(length), kLongestMessage) + 1);
        std::vsnprintf(longText.data(), longText.size(), format, arguments);
    }

    const char* text() const { return longText.empty() ? shortText : longText.data(); }

private:
    char shortText[kShortMessageSize] = {};
    PhArray<char, PhMemoryTag::kTemporary> longText;
};

/// Where the reports go when the user gives no stream: to the standard error output, and each but once in a row.
class StandardErrorStream final : public PhUserOutputStream {
    void reportError(PhErrorCode code, const char* message, const char* file, int line) override {
        // Only the text counts, not the code or the position, and it is compared with the previous
        // one alone: A, A, B, A prints A, B, A.
        const size_t hash = std::hash<std::string_view>()(message);
        if (std::exchange(lastMessage, hash) == hash) return;
        const char* kind = code == PhErrorCode::kWarning || code == PhErrorCode::kNotice ? "warning" : "error";
        std::fprintf(stderr, "Physics %s: %s (%s:%d)\n", kind, message, file, line);
    }
    // Shares the repeat filter with ordinary errors. The answer never asks to ignore, so the
    // caller's flag stays as it was.
    PhAssertResponse reportAssertViolation(const char* message, const char* file, int line) override {
        reportError(PhErrorCode::kAssertion, message, file, line);
        return PhAssertResponse::kContinue;
    }
    void print(const char* message) override { std::fprintf(stderr, "%s\n", message); }

    size_t lastMessage = 0;
};

class FoundationSDK final : public Observable, public PhAllocateable<PhMemoryTag::kFoundation>, public PhFoundationSDK {
public:
    static inline FoundationSDK* instance = nullptr;

    void addReference() { ++references; }

    // If observers remain at the last release, the object lives on until `onEvent` hears that they
    // have left. The caller must not use its pointer after giving up its reference.
    void release() override {
        if (--references == 0 && getObserverCount() == 0) destroy();
    }

    // Runs inside `removeObserver`, which must not touch the object after this call, since it may
    // be gone.
    void onEvent(ObserverEvent event, Observable&) override {
        if (event == ObserverEvent::kLastObserverLeft && references == 0) destroy();
    }

    void setErrorStream(PhUserOutputStream* newStream) override { stream = newStream; }
    PhUserOutputStream* getErrorStream() override { return stream; }
    // Reading and clearing are one atomic step, so a code that another thread stores in between
    // cannot be lost.
    PhErrorCode getLastError() override { return lastError.exchange(PhErrorCode::kNoError); }
    PhErrorCode getFirstError() override { return firstError.exchange(PhErrorCode::kNoError); }
    PhUserAllocator& getAllocator() override { return userAllocator(); }

    void setQueryStackBudget(uint32_t bytes) override {
        if (bytes != 0) queryBudget = bytes;
    }

    void setSweepStackBudget(uint32_t bytes) override { sweepBudget = bytes; }

    void report(const ReportOrigin& origin, const char* format, va_list arguments) {
        const std::scoped_lock lock(reportMutex);
        lastError = origin.code;
        // Later reports leave the first code in place until `getFirstError` clears it.
        if (firstError == PhErrorCode::kNoError) firstError = origin.code;

        // One load serves both the test and the call, so a stream set to null by another thread
        // meanwhile cannot slip in between. The old stream may still be in use until a report
        // under way ends.
        PhUserOutputStream* const userStream = stream;
        PhUserOutputStream* const output = userStream != nullptr ? userStream : &standardErrorStream;
        const char* file = origin.where.file_name();
        const int line = static_cast<int>(origin.where.line());
        if (origin.code == PhErrorCode::kAssertion) {
            const PhAssertResponse response = output->reportAssertViolation(format, file, line);
            if (response == PhAssertResponse::kIgnore && origin.ignore != nullptr) *origin.ignore = true;
        } else if (origin.code == PhErrorCode::kPrint) {
            // The temporary message lives until the end of this statement, so a stream that keeps
            // the text must copy it.
            output->print(Message(format, arguments).text());
        } else {
            output->reportError(origin.code, Message(format, arguments).text(), file, line);
        }
    }

private:
    // The pointer is cleared before the destructor runs, so a report made during destruction finds
    // no instance and is dropped.
    static void destroy() { delete std::exchange(instance, nullptr); }

    std::atomic<PhUserOutputStream*> stream = nullptr;
    StandardErrorStream standardErrorStream;
    std::atomic<PhErrorCode> firstError = PhErrorCode::kNoError;
    std::atomic<PhErrorCode> lastError = PhErrorCode::kNoError;
    uint32_t references = 0;
    PhRecursiveMutex reportMutex;  ///< Recursive, because a stream may report from inside its callback.
};

}  // namespace

PhFoundationSDK* FoundationSDKCreate(uint32_t version, PhUserOutputStream* stream, PhUserAllocator* allocator,
                                     PhErrorCode* error) {
    const bool supported = version == kPhSdkVersion;
    if (error != nullptr) *error = supported ? PhErrorCode::kNoError : PhErrorCode::kInvalidOperation;
    if (!supported) return nullptr;

    if (FoundationSDK::instance == nullptr) {
        // Must come before `new`, which already draws on the installed allocator. Later calls skip
        // it, because the living object's block has to go back to where it came from.
        installUserAllocator(allocator);
        FoundationSDK::instance = new FoundationSDK;
    }
    if (stream != nullptr) FoundationSDK::instance->setErrorStream(stream);
    // The count starts at zero, so a new object gets its first reference here too.
    FoundationSDK::instance->addReference();
    return FoundationSDK::instance;
}

uint32_t queryStackBudget() {
    return queryBudget;
}

uint32_t sweepStackBudget() {
    return sweepBudget;
}

void PhFoundationReport(ReportOrigin origin, const char* format, ...) {
    if (FoundationSDK::instance == nullptr) return;
    va_list arguments;
    va_start(arguments, format);
    FoundationSDK::instance->report(origin, format, arguments);
    va_end(arguments);
}

// The text is passed as an argument, so a percent sign in a check such as `a % b == 0` is not read
// as a format. The code chosen sends it to `reportError`, not to `reportAssertViolation`.
void PhReportAssertFailure(const char* check, std::source_location where) {
    PhFoundationReport({PhErrorCode::kInvalidOperation, where}, "%s", check);
}

}  // namespace ph
