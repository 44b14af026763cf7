#pragma once

#include "app/AppController.h"
#include "base/Clock.h"
#include "tests/base/CapturedLog.h"
#include "tests/base/TemporaryFolder.h"

namespace vexil {

/// The whole application in this process: an offscreen window, no sound device, a driven clock, a captured log and a
/// user folder of its own. The managed runtime must be started, or startable from the bundle. At most one may exist.
///
/// Points are counted as scripts count them, from the bottom left of the picture.
class TestApp {
public:
    /// Launches the application, which runs two frames. Throws, with the log, if it cannot start.
    explicit TestApp(std::string bundlePath);

    /// Quits as if the window were closed, and launches again with what was saved.
    void Restart();

    /// Frames of a thirtieth of a second.
    void RunFrames(int count = 1);

    void Press(int finger, Vector2f point);
    void Move(int finger, Vector2f point);
    void Release(int finger);
    /// Runs a frame with the finger down and one with it lifted.
    void Tap(Vector2f point);

    /// `name` is SDL's, such as "W" or "Left Shift".
    void SetKey(const char* name, bool down);
    void PressKey(const char* name);
    void Type(std::string_view text);
    void SetFocus(bool hasFocus);

    /// Saves what the window shows, overlays included.
    void SavePicture(const std::string& pngPath);

    AppController& GetController() { return *m_Controller; }

    CapturedLog log;
    ManualClock clock;

private:
    void Launch();
    Vector2f ToPicture(Vector2f point) const;

    std::string m_BundlePath;
    TemporaryFolder m_UserFolder;
    std::unique_ptr<AppController> m_Controller;
};

}  // namespace vexil
