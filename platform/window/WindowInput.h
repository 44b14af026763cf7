#pragma once

#include "platform/window/Fingers.h"
#include "platform/window/KeyMap.h"

union SDL_Event;

namespace vexil {

class Window;

/// Takes the window's input to the overlays first, and to the game as touches: those of a touch screen, the left
/// mouse button as one finger, and the keys and buttons of the key map as more. The game never sees a key.
class WindowInput {
public:
    WindowInput(const Window& window, Fingers::Listener listener);

    /// Ignores the events that are not input.
    void HandleEvent(const SDL_Event& event);
    /// Once before each frame.
    void Update();
    /// Cancels every touch and forgets the held keys.
    void Reset();

    Fingers& GetFingers() { return m_Fingers; }
    KeyMap& GetKeyMap() { return m_KeyMap; }

private:
    void MoveCursor(Vector2f point);
    void HandleButton(int button, bool down, Vector2f point);
    void HandleKey(int key, bool down, bool isRepeat);
    Vector2f ToPicture(float x, float y) const;

    const Window& m_Window;
    Fingers m_Fingers;
    KeyMap m_KeyMap;
};

}  // namespace vexil
