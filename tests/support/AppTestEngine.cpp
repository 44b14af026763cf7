/*
 * Starts the application for a test and lets scripts work it through the "AppTest" calls, which
 * reach the newest engine through g_Current. Input goes straight to the application, while a
 * photograph is just noted and then taken at the end of the next RunFrames.
 */
#include "tests/support/AppTestEngine.h"

#include <cstdlib>
#include <utility>

#include "base/text/PathNames.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/bindings/math/RandomBindings.h"

namespace vexil {
namespace {

constexpr const char* kPictureFolder = "VEXIL_TEST_PICTURES";

AppTestEngine* g_Current = nullptr;

// Hands the path through so that it can run within m_App's initializer: the variables must be set
// before the application starts its graphics.
const std::string& PrepareDriver(const std::string& bundlePath, bool looksAtPixels) {
    if (!looksAtPixels && !std::getenv(kPictureFolder)) {
        // Mesa's null driver would be cheaper still, but it writes into vertex arrays.
        setenv("LP_NO_RAST", "true", true);
        setenv("LP_NUM_THREADS", "0", true);  // They would have nothing to do.
    }
    return bundlePath;
}

}  // namespace

AppTestEngine::AppTestEngine(const std::string& bundlePath, bool looksAtPixels)
    : m_App(PrepareDriver(bundlePath, looksAtPixels)) {
    g_Current = this;
    GetScriptRandom().SetSeed(1);
    InternalCalls calls("AppTest", "");
    calls.Add("Press", [](int finger, float x, float y) { g_Current->m_App.Press(finger, {x, y}); });
    calls.Add("Move", [](int finger, float x, float y) { g_Current->m_App.Move(finger, {x, y}); });
    calls.Add("Release", [](int finger) { g_Current->m_App.Release(finger); });
    calls.Add("SetKey", [](const std::string& key, bool down) { g_Current->m_App.SetKey(key.c_str(), down); });
    calls.Add("Photograph", [](const std::string& name) {
        const char* folder = std::getenv(kPictureFolder);
        // Without the folder, the request is dropped. A second request before the next RunFrames
        // replaces the first.
        if (folder) g_Current->m_PicturePath = AppendPathName(folder, name + ".png");
    });
}

void AppTestEngine::RunFrames(int count) {
    m_App.RunFrames(count);
    // The exchange empties the path, so one request gives one picture.
    if (!m_PicturePath.empty()) m_App.SavePicture(std::exchange(m_PicturePath, {}));
}

}  // namespace vexil
