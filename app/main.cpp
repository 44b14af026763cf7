#include <malloc.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>

#include "app/AppController.h"
#include "base/FileSystem.h"
#include "base/Log.h"
#include "engine/scripting/runtime/MonoRuntime.h"

namespace {

constexpr unsigned kSecondsToQuit = 2;

/// Takes the same way out as closing the window, which keeps a running game.
void Quit(int) {
    std::raise(SIGTERM);
}

/// A script in an endless loop never lets the game quit, so a second Ctrl-C ends the process after a moment.
void QuitOrEnd(int signal) {
    static volatile std::sig_atomic_t count = 0;
    count = count + 1;
    if (count == 1) Quit(signal);
    if (count == 2) alarm(kSecondsToQuit);
}

void HandleUnlessIgnored(int signal, void (*handler)(int)) {
    if (std::signal(signal, handler) == SIG_IGN) std::signal(signal, SIG_IGN);
}

void HandleSignals() {
    HandleUnlessIgnored(SIGINT, QuitOrEnd);
    HandleUnlessIgnored(SIGHUP, Quit);
    // The managed runtime answers it by printing where each thread is, and crashes if it was ignored at the start.
    std::signal(SIGQUIT, SIG_DFL);
    // Whoever read the console may be gone by then.
    std::signal(SIGPIPE, SIG_IGN);
}

/// Without a GPU each draw call takes up to some 200 KB, and hundreds of them together some 20 MB, which are freed
/// again and again within a frame. To get these from the system every time would cost more than the drawing.
void KeepFreedMemory() {
    mallopt(M_MMAP_THRESHOLD, 1 << 20);
    mallopt(M_TRIM_THRESHOLD, 64 << 20);
}

}  // namespace

int main() {
    using namespace vexil;

    KeepFreedMemory();
    HandleSignals();
    RegisterAOTModules();
    PrintConsole("-> registered mono modules\n");

    std::unique_ptr<AppController> application = AppController::Launch(GetAppBundlePath());
    if (!application) return EXIT_FAILURE;
    application->Run();

    application.reset();
    EndProcess();
}
