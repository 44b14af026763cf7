/*
 * Loads pages from a local server into the game's web view and judges the result by pixels of the
 * desktop, the player state and the processes listed in /proc. A test calls Load on the controller
 * and then Await, which handles SDL events, repaints and checks a condition until it holds. The
 * pages answer keys and clicks with a new colour, which makes their scripts visible from outside.
 * A page runs in a program of its own that inherits the environment, so variables meant for it are
 * set before Load. Addresses for the browser end in gBrowserAddress, through the SDL_OpenURL
 * defined at the end.
 */
#include <SDL.h>
#include <sys/prctl.h>
#include <sys/wait.h>

#include <atomic>
#include <csignal>
#include <filesystem>
#include <fstream>

#include "app/services/WebViewController.h"
#include "base/text/Strings.h"
#include "engine/scene/PlayerState.h"
#include "platform/services/webview/WebView.h"
#include "tests/app/ScriptedApp.h"
#include "tests/app/services/ShownPicture.h"
#include "tests/base/WaitUntil.h"
#include "tests/support/Desktop.h"
#include "tests/support/TestServer.h"

namespace vexil {

/// What the desktop's browser was given last.
static std::string gBrowserAddress;

namespace {

/// The application in a real window of 480 x 320 pixels. The view's status bar takes the upper 16, its button the lower
/// 32.
class WebViewTest : public testing::Test {
protected:
    // The driver must be chosen before the application starts SDL, which is why m_App is an
    // optional and filled only here. Waiting for the window gives every test something to measure
    // and a target for its keys.
    WebViewTest() {
        SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11", SDL_HINT_OVERRIDE);
        m_App.emplace();
        Await("the window", [this] { return m_Desktop.FindWindow(); });
    }
    ~WebViewTest() override { SDL_ResetHint(SDL_HINT_VIDEODRIVER); }

    // Runs the game's loop by hand, since nothing else here handles its events. The condition is
    // called once in each round, so one with side effects, such as a click, repeats them until it
    // is met. A timeout throws instead of recording a failure, because the steps that follow would
    // be meaningless.
    void Await(const char* what, const std::function<bool()>& isMet) {
        const bool wasMet = WaitUntil([&] {
            for (SDL_Event event; SDL_PollEvent(&event);) m_App->GetController().HandleEvent(event);
            m_App->GetController().Repaint();
            return isMet();
        });
        if (!wasMet) throw std::runtime_error(Format("Never saw %s:\n", what) + m_App->log.Text());
    }

    // The match is exact, so tests choose points well inside a plain area. Coordinates count from
    // the lower left: y = 300 is 20 pixels below the top of a window 320 high.
    bool Shows(int x, int y, ColorRGBA32 color) { return m_Desktop.GetPixel(x, y) == color; }

    void PressKey(const char* key) {
        m_Desktop.SetKey(key, true);
        m_Desktop.SetKey(key, false);
    }

    /// The program that shows the page; 0 if there is none.
    static pid_t FindProgram() {
        // The kernel lists children by the thread that started them, so this must run on the
        // thread that called Load. The program counts only once it leads its own process group,
        // which lets a test wait for the whole group by this number. If there is no such child,
        // FindChild gives 0 and so does this.
        const pid_t child = FindChild("/proc/thread-self", "webpage");
        return getpgid(child) == child ? child : 0;
    }

    // Takes the /proc folder of a thread, not of a process. A child that vanishes meanwhile leaves
    // the name empty and is passed over. The kernel cuts names in comm to 15 characters, so a
    // longer one would never match.
    static pid_t FindChild(const std::string& thread, std::string_view program) {
        std::ifstream children(thread + "/children");
        for (pid_t child; children >> child;) {
            std::string name;
            std::getline(std::ifstream("/proc/" + std::to_string(child) + "/comm"), name);
            if (name == program) return child;
        }
        return 0;
    }

    // Members go in reverse order: the controller before the application, the desktop after it,
    // and the folder last because the desktop was given its path.
    TemporaryFolder m_Folder;
    Desktop m_Desktop{m_Folder.Path()};
    std::optional<ScriptedApp> m_App;
    WebViewController m_Controller;
};

constexpr ColorRGBA32 kRed{255, 0, 0, 255};
constexpr ColorRGBA32 kGreen{0, 255, 0, 255};
constexpr ColorRGBA32 kBlue{0, 0, 255, 255};

// The red box is 240 wide, so its edge lies between x = 235 and 245. Both points are 4 pixels
// below the status bar and show that the page starts right there.
TEST_F(WebViewTest, APageHearsKeysAndFillsItsPartOfAnyWindow) {
    const TestServer server([](TestServer::Client& client) {
        client.ReadRequest();
        client.Respond(R"(<body style='margin: 0; background: #00f'>
            <div style='width: 240px; height: 50px; background: #f00'></div>
            <script>onkeydown = event => document.body.style.background = event.key == 'g' ? '#0f0' : '#00f'</script>)");
    });
    // The desktop's scale must not alter the page's size in the window, so both rounds expect the
    // same pixels.
    for (const char* desktopScale : {"1", "2"}) {
        setenv("GDK_SCALE", desktopScale, true);
        m_Controller.Load(server.GetURL());
        EXPECT_EQ(GetPlayerState(), PlayerState::kPaused);
        Await("the page", [&] { return Shows(235, 300, kRed) && Shows(245, 300, kBlue); });
        EXPECT_FALSE(Shows(240, 30, kBlue)) << "the button is covered";
        PressKey("g");
        Await("its answer", [&] { return Shows(245, 300, kGreen); });

        m_Desktop.FindWindow();  // The game's window gets the keyboard, as when the player comes back to it.
        // The key is pressed anew in each round, as one press may come before the focus has
        // settled. Any key but g gives blue, so repeating it does no harm.
        Await("the answer to another key", [&] { return PressKey("b"), Shows(245, 300, kBlue); });

        m_Desktop.Resize(640, 400);  // The picture is 1.25 times as large, and in the middle.
        // The scale is the smaller of 640 / 480 and 400 / 320. The picture is then 600 wide and
        // starts at x = 20, with the page between y = 40 and 380.
        Await("the page at its new place", [&] { return Shows(22, 375, kRed) && Shows(617, 42, kBlue); });
        // The box now reaches from x = 20 to 20 + 240 * 1.25 = 320. Without new scaling it would
        // end at 260, so x = 315 tells a resized page from one that was only moved.
        Await("the page in its new size", [&] { return Shows(315, 330, kRed) && Shows(325, 330, kBlue); });
        // These points lie just outside the page: left of the picture, in the status bar and in
        // the button.
        for (const auto& [x, y] : {std::pair{18, 375}, {22, 385}, {617, 38}}) {
            EXPECT_NE(m_Desktop.GetPixel(x, y), kRed) << y;
            EXPECT_NE(m_Desktop.GetPixel(x, y), kBlue) << y;
        }
        m_Desktop.Resize(480, 320);
        PressKey("Escape");
        Await("Esc", [&] { return GetPlayerState() == PlayerState::kRunning; });
    }
}

TEST_F(WebViewTest, AWidePageIsMadeSmallerAndLinksNeitherOpenWindowsNorReachTheDisk) {
    const TestServer server([](TestServer::Client& client) {
        const std::string request = client.ReadRequest();
        // The first request without credentials gets a challenge, so the page appears only if the
        // view answers with those from its address.
        if (request.find("Authorization: Basic YW5uOnNlY3JldA==") == std::string::npos)
            return client.Respond("", "401 Unauthorized", "WWW-Authenticate: Basic realm=\"x\"\r\n");
        if (request.starts_with("GET /wide"))
            return client.Respond(
                "<body style='margin: 0; background: #0f0'>"
                "<div style='width: 960px; height: 200px; background: #00f'></div>");
        // Each click tries a download and a new window. The first window asks for a local file and
        // must leave the page as it is; later ones ask for /wide, which must open in the same
        // view.
        client.Respond(
            "<body style='background: #f00' onclick='file.click(); window.open(next); next = \"/wide\"'>"
            "<a id=file href=/wide download></a><script>next = 'file:///etc/passwd'</script>");
    });
    m_Folder.Write("user-dirs.dirs", "XDG_DOWNLOAD_DIR=\"" + m_Folder / "downloads" + "\"");
    setenv("XDG_CONFIG_HOME", m_Folder.Path().c_str(), true);
    std::filesystem::create_directory(m_Folder / "downloads");
    m_Controller.Load("http://ann:secret@" + server.GetAddress());
    Await("the page", [&] { return Shows(240, 160, kRed); });
    // The address shown must not contain the credentials it was loaded with.
    EXPECT_EQ(m_Controller.GetView().GetAddress(), server.GetURL());
    Await("the new one", [&] {
        m_Desktop.Click(240, 160);
        // A page 960 wide is halved to fit 480, so its box of 200 becomes 100 high and ends at y =
        // 304 - 100 = 204, between the two points.
        return Shows(475, 210, kBlue) && Shows(475, 200, kGreen);
    });
    Await("its address", [&] { return m_Controller.GetView().GetAddress() == server.GetURL("/wide"); });
    EXPECT_TRUE(std::filesystem::is_empty(m_Folder / "downloads"));
}

TEST_F(WebViewTest, TheGameGoesOnAfterCloseEscOrACrashEvenIfThePageHangs) {
    std::atomic<bool> hangs = false;
    const TestServer server([&](TestServer::Client& client) {
        if (client.ReadRequest().starts_with("GET /hangs")) hangs = true;
        // The request goes out before the endless loop starts, so its arrival proves that the
        // script is about to hang.
        client.Respond(
            "<body style='background: #0f0'><script>onkeydown = () => { fetch('/hangs'); for (;;); }</script>");
    });
    prctl(PR_SET_CHILD_SUBREAPER, 1);  // What the page's program leaves becomes a child of this process.
    const std::pair<const char*, std::function<void()>> ways[] = {{"Close", [&] { m_Desktop.Click(240, 16); }},
                                                                  {"Esc", [&] { PressKey("Escape"); }},
                                                                  {"a crash", [] { kill(FindProgram(), SIGKILL); }}};
    for (const auto& [name, leave] : ways) {
        m_Controller.Load(server.GetURL());
        Await("the page", [&] { return Shows(240, 160, kGreen); });
        hangs = false;
        PressKey("h");
        Await("it hang", [&] { return hangs.load(); });
        // Read before leaving, because afterwards the program may be gone and its group could no
        // longer be named.
        const pid_t program = FindProgram();
        leave();
        Await(name, [&] { return GetPlayerState() == PlayerState::kRunning; });
        EXPECT_FALSE(m_Controller.GetView().IsPresented()) << name;
        bool wasStopped = false;
        // Waits for each process of the group until none is left. A raw status equal to SIGKILL
        // means that the signal ended the process, which a hanging page needs, as it cannot answer
        // a request to quit.
        for (int status; waitpid(-program, &status, 0) > 0;) wasStopped |= status == SIGKILL;
        EXPECT_TRUE(wasStopped) << "the page would go on after " << name;
        Await("the game", [&] { return !Shows(240, 160, kGreen); });
    }
    EXPECT_EQ(gBrowserAddress, "");

    m_Controller.Load(server.GetURL());
    PressKey("Escape");  // The page has yet to start.
    Await("Esc", [&] { return GetPlayerState() == PlayerState::kRunning; });
}

TEST_F(WebViewTest, AFailureShowsInRed) {
    std::string url;
    {
        // The server ends with this block, so its address then leads to a port where nobody
        // answers.
        const TestServer server([](TestServer::Client&) {});
        url = server.GetURL();
    }
    m_Controller.Load(url);
    // The message is text, so red pixels are counted instead of looking at one spot.
    Await("the error", [&] { return m_Desktop.CountPixels([](ColorRGBA32 color) { return color == kRed; }) > 500; });
    EXPECT_EQ(m_Controller.GetView().GetAddress(), url);
}

TEST_F(WebViewTest, APageShowsWhereItsSandboxCannotReachTheDesktop) {
    const TestServer server([](TestServer::Client& client) {
        client.ReadRequest();
        client.Respond("<body style='background: #0f0'>");
    });
    // Some systems leave the server only the socket that has no file.
    unlink((std::string("/tmp/.X11-unix/X") + (std::getenv("DISPLAY") + 1)).c_str());
    // The game is already connected by now, so only the page's program has to do without the file.
    // DISPLAY has the form ":N", and the + 1 above skips its colon.
    m_Controller.Load(server.GetURL());
    Await("the page", [&] { return Shows(240, 160, kGreen); });
}

TEST_F(WebViewTest, APageHasItsSandboxAlsoWhereTheDisplayIsNamedWithItsScreen) {
    const TestServer server([](TestServer::Client& client) {
        client.ReadRequest();
        client.Respond("<body style='background: #0f0'>");
    });
    const std::string display = std::getenv("DISPLAY");
    std::vector<bool> hasSandbox;  // On some systems it never has.
    for (const char* screen : {"", ".0"}) {
        setenv("DISPLAY", (display + screen).c_str(), true);
        m_Controller.Load(server.GetURL());
        Await("the page", [&] { return Shows(240, 160, kGreen); });
        // The sandbox is looked for among the children of the program's main thread, whose number
        // equals that of the process.
        hasSandbox.push_back(FindChild(Format("/proc/%1$d/task/%1$d", FindProgram()), "bwrap") != 0);
        PressKey("Escape");
        Await("its end", [&] { return GetPlayerState() == PlayerState::kRunning; });
    }
    EXPECT_EQ(hasSandbox[0], hasSandbox[1]);
}

// The colour changes 300 ms after the click, so green shows that the script outlived the refused
// link.
TEST_F(WebViewTest, APageStaysWhenItsLinkIsRefused) {
    const TestServer server([](TestServer::Client& client) {
        client.ReadRequest();
        client.Respond(
            "<body style='background: #00f' onclick='location = \"mailto:ann@example.org\";"
            "setTimeout(() => document.body.style.background = \"#0f0\", 300)'>");
    });
    m_Controller.Load(server.GetURL());
    Await("the page", [&] { return Shows(240, 160, kBlue); });
    m_Desktop.Click(240, 160);
    Await("it go on", [&] { return Shows(240, 160, kGreen); });
}

TEST_F(WebViewTest, ItsProgramEndsWithTheWindow) {
    const TestServer server([](TestServer::Client& client) {
        client.ReadRequest();
        client.Respond("<body style='background: #0f0'>");
    });
    m_Controller.Load(server.GetURL());
    Await("the page", [&] { return Shows(240, 160, kGreen); });
    m_Desktop.DestroyWindow();
    siginfo_t end;
    // No events are handled after the window is gone, so the program has to end without the game's
    // help. WNOWAIT leaves it to be collected by its owner, and until then even an ended process
    // is found in /proc.
    EXPECT_EQ(waitid(P_PID, FindProgram(), &end, WEXITED | WNOWAIT), 0);
}

// An empty file under the library's name comes first in the search path, so the page's program
// cannot load it. That shows only after it has started, hence the Await. Without an X11 window the
// browser gets the address within Load itself, so the second half checks at once.
TEST_F(WebViewTest, TheBrowserShowsWhatTheViewCannot) {
    // As if the web view's library were missing.
    m_Folder.Write("libwebkit2gtk-4.1.so.0", "");
    setenv("LD_LIBRARY_PATH", m_Folder.Path().c_str(), true);
    m_Controller.Load("http://127.0.0.1/help me");
    Await("the browser", [] { return gBrowserAddress == "http://127.0.0.1/help%20me"; });
    EXPECT_EQ(GetPlayerState(), PlayerState::kRunning);
    unsetenv("LD_LIBRARY_PATH");

    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
    m_App->Restart();
    m_Controller.Load("http://127.0.0.1/news");
    EXPECT_EQ(gBrowserAddress, "http://127.0.0.1/news");
    EXPECT_EQ(GetPlayerState(), PlayerState::kRunning);
}

}  // namespace
}  // namespace vexil

// Takes the place of SDL's own function when the test is linked. The 0 reports success to the
// caller.
extern "C" int SDL_OpenURL(const char* url) {
    vexil::gBrowserAddress = url;
    return 0;
}
