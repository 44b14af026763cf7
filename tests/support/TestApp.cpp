/*
 * Drives the real application controller in this process. Environment variables choose SDL's
 * drivers and move the user's folders into a temporary one, so they are set before Launch. Fingers
 * are passed straight to the controller's input, while keys, text and focus arrive as SDL events
 * through HandleEvent. Input alone runs no frame, except in Tap; the test calls RunFrames to let
 * the application act on it.
 */
#include "tests/support/TestApp.h"

#include <SDL.h>

#include <stdexcept>

#include "app/FramePacer.h"
#include "app/PlayerEntryPoints.h"
#include "engine/graphics/image/ImagePNG.h"
#include "platform/window/Window.h"

namespace vexil {
namespace {

FingerID ToFingerID(int finger) {
    return {FingerID::Source::kTouchScreen, finger};
}

}  // namespace

TestApp::TestApp(std::string bundlePath) : m_BundlePath(std::move(bundlePath)) {
    // The last argument replaces a value that the environment already has.
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    setenv("SDL_AUDIODRIVER", "dummy", true);
    setenv("XDG_DATA_HOME", (m_UserFolder / "data").c_str(), true);
    setenv("XDG_CACHE_HOME", (m_UserFolder / "cache").c_str(), true);
    setenv("USER", "tester", true);
    // The cache folder goes with this object, so Mesa must not write its shaders there.
    setenv("MESA_SHADER_CACHE_DISABLE", "true", true);
    Launch();
}

void TestApp::Launch() {
    m_Controller = AppController::Launch(m_BundlePath);
    if (!m_Controller) throw std::runtime_error("the application did not start:\n" + log.Text());
}

void TestApp::Restart() {
    // The old controller must be gone first: assigning in Launch alone would start the new one
    // while the old still lived.
    m_Controller.reset();
    Launch();
}

void TestApp::RunFrames(int count) {
    for (int frame = 0; frame < count; ++frame) {
        // The clock moves first, so that the repaint finds a whole frame period gone by.
        clock.Advance(FramePacer::kFramePeriod);
        m_Controller->Repaint();
    }
}

Vector2f TestApp::ToPicture(Vector2f point) const {
    // Flips the height, as the input counts from the top: in a picture 100 high, a y of 30 becomes
    // 70.
    return {point.x, GetMainWindow().GetPicture().GetSize().y - point.y};
}

void TestApp::Press(int finger, Vector2f point) {
    m_Controller->GetInput().GetFingers().Press(ToFingerID(finger), ToPicture(point));
}

void TestApp::Move(int finger, Vector2f point) {
    m_Controller->GetInput().GetFingers().Move(ToFingerID(finger), ToPicture(point));
}

void TestApp::Release(int finger) {
    m_Controller->GetInput().GetFingers().Release(ToFingerID(finger));
}

void TestApp::Tap(Vector2f point) {
    // A negative number keeps clear of fingers that a test numbers from 0 and may be holding down.
    constexpr int kSpareFinger = -1;
    Press(kSpareFinger, point);
    RunFrames();
    Release(kSpareFinger);
    RunFrames();
}

void TestApp::SetKey(const char* name, bool down) {
    SDL_Event event{};
    event.type = down ? SDL_KEYDOWN : SDL_KEYUP;
    event.key.keysym.scancode = SDL_GetScancodeFromName(name);
    m_Controller->HandleEvent(event);
}

void TestApp::PressKey(const char* name) {
    // No frame runs in between, so the key goes down and up before the next one.
    SetKey(name, true);
    SetKey(name, false);
}

void TestApp::Type(std::string_view text) {
    SDL_Event event{};
    event.type = SDL_TEXTINPUT;
    while (!text.empty()) {
        // SDL copies only whole characters that fit with the final null and returns their bytes.
        // With SDL 2's buffer of 32, 70 ASCII letters go out as 31, 31 and 8.
        text.remove_prefix(SDL_utf8strlcpy(event.text.text, std::string(text).c_str(), sizeof(event.text.text)));
        m_Controller->HandleEvent(event);
    }
}

void TestApp::SetFocus(bool hasFocus) {
    SDL_Event event{};
    event.type = SDL_WINDOWEVENT;
    event.window.event = hasFocus ? SDL_WINDOWEVENT_FOCUS_GAINED : SDL_WINDOWEVENT_FOCUS_LOST;
    m_Controller->HandleEvent(event);
}

void TestApp::SavePicture(const std::string& pngPath) {
    std::vector<ColorRGBA32> pixels = GetMainWindow().Capture();
    // Blending may leave any alpha in the window, which would show as transparency in the PNG.
    for (ColorRGBA32& pixel : pixels) pixel.a = UINT8_MAX;
    const Vector2f size = GetMainWindow().GetSize();
    SaveImagePNG({RoundToInt(size.x), RoundToInt(size.y), TextureFormat::kRGBA32, &pixels[0].r}, pngPath);
}

}  // namespace vexil
