#include <cstdlib>

#include "app/AppController.h"
#include "base/FileSystem.h"
#include "base/Log.h"
#include "engine/scripting/MonoRuntime.h"

int main() {
    using namespace vexil;

    RegisterAOTModules();
    PrintConsole("-> registered mono modules\n");

    std::unique_ptr<AppController> application = AppController::Launch(GetAppBundlePath());
    if (!application) return EXIT_FAILURE;
    application->Run();

    application.reset();
    CleanupMonoRuntime();
    return EXIT_SUCCESS;
}
