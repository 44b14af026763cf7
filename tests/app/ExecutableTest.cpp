#include <gmock/gmock.h>
#include <signal.h>
#include <sys/wait.h>

#include <cstdio>
#include <filesystem>

#include "platform/storage/UserFolderLock.h"
#include "tests/support/TestBundle.h"

namespace vexil {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;

/// The real executable, on an empty game.
class ExecutableTest : public testing::Test {
protected:
    ExecutableTest() {
        const fs::path built = fs::path(GetAppBundlePath()).parent_path() / "bundle";
        fs::copy_file(built / "halvane", m_Bundle.GetPath() + "/halvane");
        fs::create_directory_symlink(built / "Data/Managed", m_Bundle.GetDataFolder() + "/Managed");
    }

    /// Returns the exit status. A `signal` is sent as soon as the window is open.
    int Run(const std::string& environment, int signal = 0) {
        const std::string command =
            "echo $$; exec env --default-signal -u DISPLAY -u WAYLAND_DISPLAY -u SDL_VIDEODRIVER XDG_DATA_HOME=" +
            m_UserFolder.Path() + " " + environment + " " + m_Bundle.GetPath() + "/halvane";
        std::FILE* output = popen(command.c_str(), "r");
        m_Output.clear();
        for (char line[256]; std::fgets(line, sizeof(line), output);) {
            m_Output += line;
            if (signal != 0 && m_Output.ends_with("graphics device\n")) kill(std::stoi(m_Output), signal);
        }
        const int status = pclose(output);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

    TestBundle m_Bundle;
    TemporaryFolder m_UserFolder;
    std::string m_Output;
};

TEST_F(ExecutableTest, QuitsCleanlyOnASignal) {
    for (const int signal : {SIGTERM, SIGINT, SIGHUP}) {
        EXPECT_EQ(Run("SDL_VIDEODRIVER=offscreen", signal), 0) << m_Output;
        EXPECT_THAT(m_Output, HasSubstr("-> applicationWillTerminate()"));
    }
}

TEST_F(ExecutableTest, ASecondCopyLeavesAndTheNextOneClearsTheDraftsAway) {
    setenv("XDG_DATA_HOME", m_UserFolder.Path().c_str(), true);
    std::unique_ptr firstCopy = UserFolderLock::Acquire();
    const std::string draft = m_UserFolder.Write("halvane/preferences.4711.tmp", "half a");
    EXPECT_EQ(Run("SDL_VIDEODRIVER=offscreen", SIGTERM), 1);
    EXPECT_THAT(m_Output, HasSubstr("is already running"));
    EXPECT_TRUE(fs::exists(draft));

    firstCopy.reset();
    EXPECT_EQ(Run("SDL_VIDEODRIVER=offscreen", SIGTERM), 0);
    EXPECT_FALSE(fs::exists(draft));
}

TEST_F(ExecutableTest, SaysWhyItCannotStart) {
    EXPECT_EQ(Run(""), 1);
    EXPECT_THAT(m_Output, HasSubstr("There is no display"));

    for (const auto& [missing, line] :
         {std::pair{"/mainData", "   engine intialization failed\n"}, {"/Managed", "   mono intialization failed\n"}}) {
        fs::remove(m_Bundle.GetDataFolder() + missing);
        EXPECT_EQ(Run("SDL_VIDEODRIVER=offscreen"), 1);
        EXPECT_THAT(m_Output, HasSubstr(line));
    }
}

}  // namespace
}  // namespace vexil
