/*
 * Lets test scripts drive the GUI and look at what it drew. Scripts call the functions registered
 * under GUIDriver, which pass touches and keys to the application through a global pointer, or
 * queue events with the GUI manager. The pixel functions read the render target back and translate
 * each place to GUI coordinates, whose y runs downwards from the top.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "base/text/PathNames.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/gui/GUIManager.h"
#include "engine/host/ScreenManager.h"
#include "engine/input/InputManager.h"
#include "engine/input/MouseEmulation.h"
#include "engine/input/Touches.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "tests/support/ScriptTests.h"
#include "tests/support/TestApp.h"

namespace vexil {
namespace {

TestApp* gApp = nullptr;

/// Calls `visit` with each pixel of the surface and its place in GUI coordinates.
template <class Visitor>
void ForEachPixel(Visitor visit) {
    const PixelRect target = GetGfxDevice().GetTargetRect();
    std::vector<ColorRGBA32> pixels(target.width * target.height);
    GetGfxDevice().ReadPixels(target, &pixels[0].r);
    for (int y = 0; y < target.height; ++y) {
        for (int x = 0; x < target.width; ++x) {
            // The rows read back start at the bottom and touches count from the top, hence the
            // flipped y. Half a pixel is added to aim at the centre, and flooring gives whole
            // coordinates: with a height of 320, a screen y of 319.5 becomes GUI row 0.
            const Vector2f screen = MapTouchToScreen({x + 0.5f, target.height - y - 0.5f});
            visit(Vector2f{std::floor(screen.x), std::floor(GetScreenManager().GetHeight() - screen.y)},
                  pixels[y * target.width + x]);
        }
    }
}

ColorRGBAf GetPixel(float x, float y) {
    ColorRGBA32 found;
    ForEachPixel([&](Vector2f place, ColorRGBA32 color) {
        // Places are whole numbers, so x and y must be whole to match.
        if (place == Vector2f{x, y}) found = color;
    });
    return ColorRGBAf::FromColorRGBA32(found);
}

Rectf GetCoveredRect() {
    Vector2f low{kInfinity, kInfinity}, high;
    ForEachPixel([&](Vector2f place, ColorRGBA32 color) {
        if (color.r + color.g + color.b == 0) return;
        low = {std::min(low.x, place.x), std::min(low.y, place.y)};
        high = {std::max(high.x, place.x + 1), std::max(high.y, place.y + 1)};
    });
    // A pixel found makes both parts of high at least 1, so zero means that the screen is black. A
    // single lit pixel at (5, 7) gives the rectangle 5, 7, 1, 1.
    return high == Vector2f{} ? Rectf{} : Rectf{low.x, low.y, high.x - low.x, high.y - low.y};
}

void QueueEvent(InputEvent::Type type, int character, int modifiers, float wheel) {
    // Starts from the current mouse state, then overwrites the fields that the script chooses. The
    // character is cut to 16 bits and also serves as the key code.
    InputEvent event = FillMouseEventFromInput();
    event.type = type;
    event.keyCode = event.character = static_cast<char16_t>(character);
    event.modifiers = modifiers;
    event.delta = {0, wheel};
    GetGUIManager().QueueEvent(event);
}

Vector2f FromGUI(float x, float y) {
    return {x, GetScreenManager().GetHeight() - y};
}

/// What GUIDriver.cs declares.
void RegisterDriver() {
    InternalCalls calls("GUIDriver");
    calls.Add("Press", [](float x, float y, int finger) { gApp->Press(finger, FromGUI(x, y)); });
    calls.Add("Move", [](float x, float y) { gApp->Move(0, FromGUI(x, y)); });
    calls.Add("Release", [](int finger) { gApp->Release(finger); });
    calls.Add("Type", [](std::string_view text) { gApp->Type(text); });
    calls.Add("PressReturn", [] { gApp->PressKey("Return"); });
    calls.Add("PressBackspace", [] { gApp->PressKey("Backspace"); });
    // The composition stays in place until a script sets another string.
    calls.Add("Compose", [](const std::string& text) { GetInputManager().compositionString = text; });
    calls.Add<QueueEvent>("QueueEvent");
    calls.Add<GetPixel>("GetPixel");
    calls.Add<GetCoveredRect>("GetCoveredRect");
}

/// The application, held in landscape. No camera draws, so the screen is black before each frame. With
/// VEXIL_TEST_PICTURES set to a folder, each test leaves its last picture there.
class GUITestApp : public TestApp {
public:
    GUITestApp() : TestApp(BUNDLE_FOLDER) {
        gApp = this;
        RegisterDriver();
    }

    ~GUITestApp() {
        // Runs before the base class is torn down, while there is still a picture to save. A test
        // must be running, because current_test_info() is null outside one.
        if (const char* folder = std::getenv("VEXIL_TEST_PICTURES")) {
            SavePicture(AppendPathName(folder, testing::UnitTest::GetInstance()->current_test_info()->name()) + ".png");
        }
    }
};

const UseScriptTestEngine<GUITestApp> kEngine;

}  // namespace
}  // namespace vexil
