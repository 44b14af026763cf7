/*
 * Sorts SDL events between the overlay that has the key focus and the game's fingers and key map.
 * Pointer positions are turned into picture points first. While an overlay has the focus, the key
 * map is told that keys and mouse buttons are up, but the left button still presses the mouse's
 * finger. HandleEvent passes changes on as they arrive; Update then suits text input to the focus
 * and hands the fingers to the key map.
 */
#include "platform/window/WindowInput.h"

#include <SDL.h>

#include "platform/overlay/Overlay.h"
#include "platform/window/Window.h"

namespace vexil {
namespace {

constexpr FingerID kMouse{FingerID::Source::kMouse};

// Takes a scancode, so the place on the keyboard counts and not the label. A key without a case
// gives nothing, and HandleKey then leaves the overlay out.
std::optional<OverlayKey> ToOverlayKey(int key) {
    switch (key) {
        case SDL_SCANCODE_RETURN:
        case SDL_SCANCODE_KP_ENTER: return OverlayKey::kReturn;
        case SDL_SCANCODE_BACKSPACE: return OverlayKey::kBackspace;
        case SDL_SCANCODE_DELETE: return OverlayKey::kDelete;
        case SDL_SCANCODE_ESCAPE: return OverlayKey::kEscape;
        case SDL_SCANCODE_UP: return OverlayKey::kUp;
        case SDL_SCANCODE_DOWN: return OverlayKey::kDown;
        case SDL_SCANCODE_LEFT: return OverlayKey::kLeft;
        case SDL_SCANCODE_RIGHT: return OverlayKey::kRight;
        case SDL_SCANCODE_HOME: return OverlayKey::kHome;
        case SDL_SCANCODE_END: return OverlayKey::kEnd;
        default: return std::nullopt;
    }
}

/// Unlike the other keys, V goes by what is printed on it.
bool IsPaste(const SDL_Event& event) {
    const SDL_Keysym& key = event.key.keysym;
    return event.type == SDL_KEYDOWN && key.sym == SDLK_v && (key.mod & KMOD_CTRL) != 0;
}

std::string GetClipboard() {
    char* text = SDL_GetClipboardText();
    // SDL's buffer has to be freed by the caller, so the text is copied out first.
    std::string copy = text ? text : "";
    SDL_free(text);
    return copy;
}

/// While text input is on, an input method may hold back the very keys that the game is played with.
void SwitchTextInput(bool wanted) {
    // Update asks before each frame, so SDL is called only on a change.
    if (wanted == (SDL_IsTextInputActive() == SDL_TRUE)) return;
    wanted ? SDL_StartTextInput() : SDL_StopTextInput();
}

}  // namespace

// The window is kept by reference and must outlive this object.
WindowInput::WindowInput(const Window& window, Fingers::Listener listener)
    : m_Window(window), m_Fingers(window.GetPicture(), std::move(listener)) {}

Vector2f WindowInput::ToPicture(float x, float y) const {
    return m_Window.GetPicture().FromWindow({x, y}, m_Window.GetSize());
}

void WindowInput::HandleEvent(const SDL_Event& event) {
    const auto finger = [&] { return FingerID{FingerID::Source::kTouchScreen, event.tfinger.fingerId}; };
    const auto fingerPoint = [&] {
        const Vector2f size = m_Window.GetSize();
        // SDL gives a touch as fractions of the window: 0.25 of 800 pixels is 200.
        return ToPicture(event.tfinger.x * size.x, event.tfinger.y * size.y);
    };

    switch (event.type) {
        case SDL_FINGERDOWN: return m_Fingers.Press(finger(), fingerPoint());
        case SDL_FINGERMOTION: return m_Fingers.Move(finger(), fingerPoint());
        case SDL_FINGERUP: return m_Fingers.Release(finger());
        case SDL_MOUSEMOTION: return MoveCursor(ToPicture(event.motion.x, event.motion.y));
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP:
            return HandleButton(event.button.button, event.type == SDL_MOUSEBUTTONDOWN,
                                ToPicture(event.button.x, event.button.y));
        case SDL_MOUSEWHEEL:
            if (Overlay* focus = Overlay::GetKeyFocus()) focus->HandleWheel(event.wheel.y);
            return;
        case SDL_KEYDOWN:
        case SDL_KEYUP:
            if (Overlay* focus = Overlay::GetKeyFocus(); focus && IsPaste(event)) focus->HandleText(GetClipboard());
            return HandleKey(event.key.keysym.scancode, event.type == SDL_KEYDOWN, event.key.repeat != 0);
        case SDL_TEXTINPUT:
            if (Overlay* focus = Overlay::GetKeyFocus()) focus->HandleText(event.text.text);
            return;
    }
}

void WindowInput::MoveCursor(Vector2f point) {
    m_Fingers.Move(kMouse, point);
    m_KeyMap.MoveCursor(point);
}

void WindowInput::HandleButton(int button, bool down, Vector2f point) {
    m_KeyMap.SetCursor(point);
    m_KeyMap.SetMouseButton(button, down && !Overlay::GetKeyFocus());
    if (button != SDL_BUTTON_LEFT) return;
    down ? m_Fingers.Press(kMouse, point) : m_Fingers.Release(kMouse);
}

void WindowInput::HandleKey(int key, bool down, bool isRepeat) {
    // Read before the overlay handles the key: if that ends the focus, the same press is still
    // kept from the key map.
    Overlay* focus = Overlay::GetKeyFocus();
    const std::optional<OverlayKey> overlayKey = ToOverlayKey(key);
    if (focus && down && overlayKey) focus->HandleKey(*overlayKey);
    // Repeats go to the overlay above but not to the key map, for which a held key is a single
    // press.
    if (!isRepeat) m_KeyMap.SetKey(key, down && !focus);
}

void WindowInput::Update() {
    const Overlay* focus = Overlay::GetKeyFocus();
    SwitchTextInput(focus && focus->WantsText());
    // Keys held since before the overlay took the focus are let go here, ahead of the key map's
    // update.
    if (focus) m_KeyMap.ReleaseAllKeys();
    m_KeyMap.Update(m_Fingers);
}

void WindowInput::Reset() {
    m_KeyMap.ReleaseAllKeys();
    m_Fingers.CancelAll();
}

}  // namespace vexil
