/*
 * Checks the console text of the logging functions, the mapping from mode bits to a log type, when
 * the callback runs, and that output survives an abrupt exit. Most of the text is read back
 * through CapturedLog, but the last test uses a child process whose stdout goes to a file.
 */
#include "base/Log.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <thread>
#include <vector>

#include "base/FileSystem.h"
#include "tests/base/CapturedLog.h"
#include "tests/base/TemporaryFolder.h"

namespace vexil {
namespace {

TEST(Log, PrintsTheFormThatFitsTheText) {
    const struct {
        const char* stack;
        int errorNumber;
        const char* expected;
    } cases[] = {
        {"", 0, "100%s\n \n(Filename: f.cpp Line: 12)\n\n"},
        {"at T.M", 5, "100%s\nat T.M \n(Error: 5 Filename: f.cpp Line: 12)\n\n"},
        {nullptr, 0, "100%s (Filename: f.cpp Line: 12)\n"},
        {nullptr, 5, "100%s (Error: 5 Filename: f.cpp Line: 12)\n"},
    };
    for (const auto& [stack, errorNumber, expected] : cases) {
        CapturedLog log;
        // The percent sign must come out as written, so the message cannot be used as a format
        // string. A null stack selects the one-line form, while an empty one still gets its own
        // line.
        LogOutput("100%s", "", stack, errorNumber, "f.cpp", 12, kLogError);
        EXPECT_EQ(log.Text(), expected);
    }
}

TEST(Log, TheMostSevereBitDecidesTheType) {
    using enum LogType;
    for (const auto& [mode, type] : {std::pair{0x804u, kError},
                                     {0x20104u, kException},
                                     {0x202u, kAssert},
                                     {0x4200u, kWarning},
                                     {0x4400u, kLog},
                                     {0x44u, kError}}) {
        EXPECT_EQ(LogTypeFromMode(mode), type) << std::hex << mode;
    }
}

TEST(Log, TheCallbackCannotRecurseAndStaysOnItsThread) {
    static std::vector<std::string> seen;
    const LogCallback callback = [](const std::string& message, const std::string&, LogType) {
        seen.push_back(message);
        LogError("from the callback");
    };
    CapturedLog log;

    SetLogCallback(callback, false);
    LogError("main");
    std::thread([] { LogError("skipped"); }).join();
    SetLogCallback(callback, true);
    std::thread([] { LogError("allowed"); }).join();
    SetLogCallback(nullptr, false);

    EXPECT_EQ(seen, (std::vector<std::string>{"main", "allowed"}));
    // The texts main, skipped and allowed reach the console; the false flag keeps skipped from the
    // callback alone, and the nested message appears nowhere.
    EXPECT_EQ(log.Count("Filename: tests/base/LogTest.cpp"), 3);
    EXPECT_FALSE(log.Contains("from the callback"));
}

TEST(Log, HasTheLastWordsOfAProcessThatDies) {
    const TemporaryFolder folder;
    const std::string path = folder / "log";
    if (const pid_t child = fork(); child != 0) {
        waitpid(child, nullptr, 0);
    } else {
        // Stdout is normally fully buffered when it goes to a file, so text still in the buffer
        // would be lost at _exit.
        if (!std::freopen(path.c_str(), "w", stdout)) _exit(1);
        PrintConsole("a note\n");
        LogError("the cause");
        _exit(0);  // As in a crash, nothing is written now.
    }
    std::string text;
    EXPECT_TRUE(ReadStringFromFile(text, path));
    EXPECT_TRUE(text.starts_with("a note\nthe cause")) << text;
}

}  // namespace
}  // namespace vexil
