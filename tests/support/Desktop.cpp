/*
 * Runs a private X server as a child process and plays the user and the other programs on it. The
 * constructor waits for the server's display number, publishes it in DISPLAY and connects.
 * FindWindow then stores the window that the window's own operations work on, so it must have
 * returned true before them. Mouse and keys go through xdotool, other actions are Xlib requests,
 * and pixels are read from a fresh capture of the window.
 */
#include "tests/support/Desktop.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <memory>
#include <span>
#include <stdexcept>
#include <utility>

#include "base/FileSystem.h"
#include "base/text/Strings.h"
#include "base/threads/Thread.h"

namespace vexil {
namespace {

// FindWindow knows the window by this width. Once Resize has changed it, another FindWindow would
// return false and forget the window.
constexpr int kWidth = 480;
constexpr int kHeight = 320;

using Image = std::unique_ptr<XImage, decltype([](XImage* image) { XDestroyImage(image); })>;

Image Capture(Display* display, Window window) {
    XWindowAttributes state{};
    XGetWindowAttributes(display, window, &state);
    Image image(XGetImage(display, window, 0, 0, state.width, state.height, AllPlanes, ZPixmap));
    // With the error handler set by Desktop, a failed request returns null here instead of ending
    // the process.
    if (!image) throw std::runtime_error("The window is gone.");
    return image;
}

/// `y` is counted from the bottom.
ColorRGBA32 ReadPixel(const Image& image, int x, int y) {
    // X counts rows from the top: in an image 320 high, y = 0 is row 319.
    const unsigned long rgb = XGetPixel(image.get(), x, image->height - 1 - y);
    // Scales a channel of whatever width to 0..255 without shifting it down first. With 16-bit
    // colour, the red mask is 0xF800, so 0xF800 gives 255 and 0x8000 gives 32768 * 255 / 63488 =
    // 131.
    const auto channel = [&](unsigned long mask) { return static_cast<uint8_t>((rgb & mask) * 255 / mask); };
    return {channel(image->red_mask), channel(image->green_mask), channel(image->blue_mask), 255};
}

// Returns when xdotool has finished. It finds the server through DISPLAY, which it inherits.
void RunXdotool(std::vector<std::string> arguments) {
    arguments.insert(arguments.begin(), "xdotool");
    if (ChildProcess(arguments, "/dev/null").Wait() != 0) throw std::runtime_error("xdotool failed.");
}

/// The server writes its display number, and a newline, once it takes connections.
std::string AwaitDisplayName(const std::string& file) {
    // Tries for about a minute, 1200 times 0.05 seconds. The newline shows that the number is
    // complete; without that check, ":12" could be read as ":1".
    for (int attempt = 0; attempt < 1200; ++attempt, Thread::Sleep(0.05)) {
        std::string number;
        if (ReadStringFromFile(number, file) && number.ends_with('\n')) return Format(":%d", StringToInt(number));
    }
    throw std::runtime_error("Xvfb did not start.");
}

}  // namespace

// After the fork, both processes are in this constructor: the parent returns at once, and the
// child goes on below until execvp replaces it.
ChildProcess::ChildProcess(const std::vector<std::string>& command, const std::string& output) : m_Process(fork()) {
    if (m_Process < 0) throw std::runtime_error("Cannot start " + command[0]);
    if (m_Process > 0) return;

    // This setting outlives execvp, so the program is ended even if the test crashes and no
    // destructor runs.
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    dup2(open(output.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600), STDOUT_FILENO);
    std::vector<char*> arguments;
    for (const std::string& argument : command) arguments.push_back(const_cast<char*>(argument.c_str()));
    arguments.push_back(nullptr);
    execvp(arguments[0], arguments.data());
    // Reached when execvp fails. _exit skips the exit handlers copied from the test, and 127 is
    // what a shell reports for a command it cannot find.
    _exit(127);
}

ChildProcess::~ChildProcess() {
    // Wait leaves 0 in m_Process. Signalling process 0 would hit the test's own process group.
    if (m_Process > 0 && kill(m_Process, SIGTERM) == 0) Wait();
}

int ChildProcess::Wait() {
    int status = 0;
    waitpid(std::exchange(m_Process, 0), &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

// The shell's process number becomes the server's, since exec keeps it: 123456 gives 23456 + 1000,
// display :24456. It also means that the destructor's signal reaches Xvfb and not a shell around
// it. Descriptor 1 is the file that AwaitDisplayName reads.
Desktop::Desktop(const std::string& folder, int colorDepth, bool hasGLX)
    // Its process gives each a number of its own. One that searched for a free number could take others their sockets.
    : m_Server({"sh", "-c",
                Format("exec Xvfb :$(($$ %% 50000 + 1000)) -displayfd 1 -screen 0 640x480x%d -nolisten tcp %s GLX",
                       colorDepth, hasGLX ? "+extension" : "-extension")},
               folder + "/display") {
    setenv("DISPLAY", AwaitDisplayName(folder + "/display").c_str(), true);
    m_Display = XOpenDisplay(nullptr);
    if (!m_Display) throw std::runtime_error("Cannot reach Xvfb.");
    // A window may vanish between two questions about it; the failed call then says so.
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
}

Desktop::~Desktop() {
    // This body runs before m_Server is destroyed, so the connection closes while the server still
    // answers. Xlib ends the whole process when it loses its server.
    XCloseDisplay(m_Display);
}

bool Desktop::FindWindow() {
    Window root, parent, *windows = nullptr;
    unsigned count = 0;
    XQueryTree(m_Display, DefaultRootWindow(m_Display), &root, &parent, &windows, &count);

    m_Window = None;
    // Children come from the bottom of the stack to the top, and the loop does not stop at a
    // match, so the topmost one wins.
    for (const Window window : std::span(windows, count)) {
        XWindowAttributes state;
        if (XGetWindowAttributes(m_Display, window, &state) && state.map_state == IsViewable && state.width == kWidth) {
            m_Window = window;
            XSetInputFocus(m_Display, window, RevertToNone, CurrentTime);
        }
    }
    XFree(windows);
    return m_Window != None;
}

void Desktop::Resize(int width, int height) {
    XSizeHints limits{};
    long supplied = 0;
    XGetWMNormalHints(m_Display, m_Window, &limits, &supplied);
    // No window manager runs here to enforce the limit, so it is checked by hand: a window with a
    // maximum width of 480 refuses 600.
    if ((limits.flags & PMaxSize) && limits.max_width < width) throw std::runtime_error("The window's edge is fixed.");
    XMoveResizeWindow(m_Display, m_Window, 0, 0, width, height);
    XFlush(m_Display);
}

void Desktop::Cover() {
    const Window cover = XCreateSimpleWindow(m_Display, DefaultRootWindow(m_Display), 0, 0, 2 * kWidth, 2 * kHeight, 0,
                                             0, WhitePixel(m_Display, DefaultScreen(m_Display)));
    XMapWindow(m_Display, cover);
    // Uncovering the window makes the server ask for a redraw of what was hidden. XSync returns
    // once both requests have been carried out.
    XDestroyWindow(m_Display, cover);
    XSync(m_Display, False);
}

void Desktop::CloseWindow() {
    SendMessage("WM_PROTOCOLS", XInternAtom(m_Display, "WM_DELETE_WINDOW", False));
}

void Desktop::DestroyWindow() {
    XDestroyWindow(m_Display, m_Window);
    XFlush(m_Display);
}

void Desktop::DragFromClosedWindow() {
    constexpr Window kNoWindow = 2;  // Smaller ones have a meaning of their own.
    SendMessage("XdndPosition", kNoWindow);
    XEvent end{.xdestroywindow = {.type = DestroyNotify, .event = kNoWindow, .window = kNoWindow}};
    // With an empty event mask, the event goes to the client that created the window, whatever it
    // has selected.
    XSendEvent(m_Display, m_Window, False, NoEventMask, &end);
    XFlush(m_Display);
}

void Desktop::SetKeyboardTaken(bool taken) {
    if (taken) {
        // Until the release, key events go to this connection, and so do those that SetKey causes.
        XGrabKeyboard(m_Display, DefaultRootWindow(m_Display), False, GrabModeAsync, GrabModeAsync, CurrentTime);
    } else {
        XUngrabKeyboard(m_Display, CurrentTime);
    }
    XFlush(m_Display);
}

void Desktop::SendMessage(const char* type, unsigned long content) {
    XEvent message{.xclient = {.type = ClientMessage,
                               .window = m_Window,
                               .message_type = XInternAtom(m_Display, type, False),
                               .format = 32}};
    message.xclient.data.l[0] = static_cast<long>(content);
    XSendEvent(m_Display, m_Window, False, NoEventMask, &message);
    XFlush(m_Display);
}

// The property's presence counts, not its value. A window without properties gives null and a
// count of 0, hence false.
bool Desktop::SwitchesOffEffects() {
    int count = 0;
    const std::unique_ptr<Atom, decltype(&XFree)> properties(XListProperties(m_Display, m_Window, &count), XFree);
    const Atom bypass = XInternAtom(m_Display, "_NET_WM_BYPASS_COMPOSITOR", False);
    return std::ranges::count(std::span(properties.get(), count), bypass) > 0;
}

ColorRGBA32 Desktop::GetPixel(int x, int y) {
    return ReadPixel(Capture(m_Display, m_Window), x, y);
}

size_t Desktop::CountPixels(const std::function<bool(ColorRGBA32)>& isSuch) {
    // One capture serves the whole count, so a redraw in between cannot mix two pictures.
    const Image image = Capture(m_Display, m_Window);
    size_t count = 0;
    for (int y = 0; y < image->height; ++y) {
        for (int x = 0; x < image->width; ++x) count += isSuch(ReadPixel(image, x, y));
    }
    return count;
}

size_t Desktop::HashPicture() {
    const Image image = Capture(m_Display, m_Window);
    // Hashes the raw rows with their padding: at four bytes a pixel, 480 x 320 make 1920 * 320 =
    // 614400 bytes. Compare such hashes at the same colour depth.
    return std::hash<std::string_view>()({image->data, static_cast<size_t>(image->bytes_per_line) * image->height});
}

void Desktop::Click(int x, int y) {
    XWindowAttributes state{};
    XGetWindowAttributes(m_Display, m_Window, &state);
    const std::string window = std::to_string(m_Window);
    const std::string fromTop = std::to_string(state.height - 1 - y);
    // SDL misses the movement that enters the window.
    RunXdotool({"mousemove", "--window", window, std::to_string(x - 1), fromTop, "mousemove", "--window", window,
                std::to_string(x), fromTop, "click", "1"});
}

void Desktop::SetKey(const std::string& key, bool down) {
    // A key stays down until a second call with `down` false.
    RunXdotool({down ? "keydown" : "keyup", key});
}

}  // namespace vexil
