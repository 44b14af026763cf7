#include <csignal>
#include <cstdlib>

#include "app/AppController.h"
#include "base/FileSystem.h"
#include "base/Log.h"
#include "engine/scripting/runtime/MonoRuntime.h"

namespace {

/// Closing the terminal then takes the same way out as closing the window, which keeps a running game.
void QuitOnHangUp() {
    const auto previous = std::signal(SIGHUP, [](int) { std::raise(SIGTERM); });
    if (previous == SIG_IGN) std::signal(SIGHUP, SIG_IGN);
    // Whoever read the console may be gone by then.
    std::signal(SIGPIPE, SIG_IGN);
}

}  // namespace

int main() {
    using namespace vexil;

    QuitOnHangUp();
    RegisterAOTModules();
    PrintConsole("-> registered mono modules\n");

    std::unique_ptr<AppController> application = AppController::Launch(GetAppBundlePath());
    if (!application) return EXIT_FAILURE;
    application->Run();

    application.reset();
    EndProcess();
}
