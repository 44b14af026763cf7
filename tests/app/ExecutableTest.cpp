/*
 * Starts the built program as a child process and judges it by how it ends and what it prints. The
 * fixture gives each test a fresh game folder and user folder; a test prepares these, then calls
 * Run, which hands the environment to the program, signals it if asked to, and leaves its output
 * in m_Output. Look at m_Output after Run, since the next Run clears it.
 */
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include <chrono>
#include <cstdio>
#include <filesystem>
#include <thread>

#include "platform/storage/UserFolderLock.h"
#include "tests/support/TestBundle.h"

namespace vexil {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;

/// The real executable, on an empty game.
class ExecutableTest : public testing::Test {
protected:
    /// A temporary folder may forbid to run programs.
    static void SetUpTestSuite() { setenv("TMPDIR", GetAppBundlePath().c_str(), true); }

    ExecutableTest() {
        const fs::path built = fs::path(GetAppBundlePath()).parent_path() / "games/first";
        fs::copy_file(built / "first", m_Bundle.GetPath() + "/first");
        // A link is enough for the assemblies, and a test can remove it without touching the built
        // ones.
        fs::create_directory_symlink(built / "Data/Managed", m_Bundle.GetDataFolder() + "/Managed");
    }

    /// Returns the exit status, or minus the signal that killed it. A `signal` is sent as soon as the window is open,
    /// and if `insisting`, again and again; after ten seconds that becomes a SIGKILL.
    int Run(const std::string& environment, int signal = 0, bool insisting = false) {
        // The shell prints its process number and is then replaced by env and the program, which
        // keep that number, so a signal reaches the program itself. With the display variables
        // removed, `environment` alone decides about the video driver.
        const std::string command =
            "echo $$; exec env --default-signal -u DISPLAY -u WAYLAND_DISPLAY -u SDL_VIDEODRIVER XDG_DATA_HOME='" +
            m_UserFolder.Path() + "' " + environment + " '" + m_Bundle.GetPath() + "/first'";
        std::FILE* output = popen(command.c_str(), "r");
        m_Output.clear();
        std::jthread repeater;
        for (char line[256]; std::fgets(line, sizeof(line), output);) {
            m_Output += line;
            if (signal == 0 || !m_Output.ends_with("graphics device\n")) continue;
            const int process = std::stoi(m_Output);
            kill(process, signal);
            if (!insisting) continue;
            repeater = std::jthread([=](const std::stop_token& stop) {
                for (int time = 0; !stop.stop_requested(); time++) {
                    std::this_thread::sleep_for(std::chrono::milliseconds(200));
                    kill(process, time < 50 ? signal : SIGKILL);
                }
            });
        }
        // Stops and joins the repeater before pclose collects the child. Until then the process
        // number cannot be given to another process, so no kill can hit a stranger.
        repeater = {};
        const int status = pclose(output);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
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

TEST_F(ExecutableTest, InsistingInterruptsEndAGameThatHangs) {
    // The game waits for ever for somebody who writes into this pipe.
    ASSERT_EQ(mkfifo((m_Bundle.GetDataFolder() + "/keymap.txt").c_str(), 0600), 0);
    // A result of -SIGKILL would mean that the interrupts had no effect and the repeater had to
    // end the program after ten seconds.
    EXPECT_EQ(Run("SDL_VIDEODRIVER=offscreen", SIGINT, true), -SIGALRM) << m_Output;
}

TEST_F(ExecutableTest, ASecondCopyLeavesAndTheNextOneClearsTheDraftsAway) {
    setenv("XDG_DATA_HOME", m_UserFolder.Path().c_str(), true);
    std::unique_ptr firstCopy = UserFolderLock::Acquire();
    std::FILE* browser = popen("cat", "w");  // It opened that for a link, and it stays.
    const std::string draft = m_UserFolder.Write("vexil/preferences.4711.tmp", "half a");
    // The signal is sent only if a window opens, so a second copy that started after all would end
    // with another status instead of hanging the test.
    EXPECT_EQ(Run("SDL_VIDEODRIVER=offscreen", SIGTERM), 1);
    EXPECT_THAT(m_Output, HasSubstr("is already running"));
    EXPECT_TRUE(fs::exists(draft));

    firstCopy.reset();
    EXPECT_EQ(Run("SDL_VIDEODRIVER=offscreen", SIGTERM), 0);
    EXPECT_FALSE(fs::exists(draft));
    pclose(browser);
}

TEST_F(ExecutableTest, PlaysOnAFullDisk) {
    if (std::system("unshare -rm true") != 0) GTEST_SKIP() << "A small disk cannot be mounted here.";
    for (const std::string disks : {R"("$XDG_DATA_HOME" /dev/shm)", R"("$XDG_CACHE_HOME")"}) {
        const TemporaryFolder caches;
        // Runs in the inner shell, in a mount namespace of its own: the folders get disks of 4 KB
        // that are filled at once. If that fails, the shell exits early, and its status is not
        // taken for the 124 by which timeout says that the game still ran after two seconds.
        const std::string fill = "for disk in " + disks + R"(; do mount -t tmpfs -o size=4k none "$disk" && )" +
                                 R"(head -c 4k /dev/zero >"$disk/all" || exit; done)";
        EXPECT_EQ(Run("SDL_VIDEODRIVER=offscreen XDG_CACHE_HOME='" + caches.Path() + "' unshare -rm sh -c '" + fill +
                      "; timeout 2 \"$0\"'"),
                  124)
            << disks << ": " << m_Output;
    }
}

TEST_F(ExecutableTest, SaysWhyItCannotStart) {
    EXPECT_EQ(Run(""), 1);
    EXPECT_THAT(m_Output, HasSubstr("There is no display"));

    for (const auto& [missing, line] :
         {std::pair{"/mainData", "   engine intialization failed\n"},
          {"/Managed", "Managed' is missing or incomplete.\n   mono intialization failed\n"}}) {
        // Removals add up: in the second round both are missing, and the complaint must be about
        // the assemblies.
        fs::remove(m_Bundle.GetDataFolder() + missing);
        EXPECT_EQ(Run("SDL_VIDEODRIVER=offscreen"), 1);
        EXPECT_THAT(m_Output, HasSubstr(line));
    }
}

TEST_F(ExecutableTest, HasTheLinesThatErrorsOfScriptsName) {
    for (const fs::directory_entry& file : fs::directory_iterator(m_Bundle.GetDataFolder() + "/Managed")) {
        const fs::path& assembly = file.path();
        if (assembly.extension() != ".dll" || assembly.stem() == "mscorlib") continue;
        EXPECT_TRUE(fs::exists(assembly.string() + ".mdb")) << assembly;
    }
}

TEST_F(ExecutableTest, DebuggersCanReadWhereItsCodeComesFrom) {
    const std::string command = "readelf --debug-dump=info --dwarf-depth=1 '" + m_Bundle.GetPath() + "/first'";
    // The order matters: errors go to the pipe first, and then normal output is thrown away. The
    // other way round both would vanish.
    std::FILE* complaints = popen((command + " 2>&1 >/dev/null").c_str(), "r");
    for (char line[256]; std::fgets(line, sizeof(line), complaints);) m_Output += line;
    EXPECT_EQ(pclose(complaints), 0);
    EXPECT_EQ(m_Output, "");
}

}  // namespace
}  // namespace vexil
