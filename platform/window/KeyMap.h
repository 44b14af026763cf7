#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/window/Fingers.h"

namespace vexil {

/// Lets keys and mouse buttons stand in for fingers, so that a game made for two thumbs can be played at a desk. The
/// map is a text file:
///
///     tap Left_Shift  240 30            # hold a finger on (240, 30)
///     slide Tab  240 30                 # the same, with a finger that slides in
///     stick W A S D  70 60  40          # up, left, down, right: slide a finger to 40 points away from (70, 60)
///     follow Mouse_Right  1000 0        # hold a finger that keeps 1000 points to the right of the cursor
///     follow Mouse_Move  2000 0         # the same, in each frame in which the cursor has moved
///
/// Of two opposite keys of a stick the one pressed last counts.
///
/// A finger that slides in comes down beside the screen and arrives a frame later, so it presses no button.
///
/// Keys go by their place on the keyboard and SDL's name for it, with "_" for a blank. Points are counted as scripts
/// count them, from the bottom left, and may lie outside the screen.
class KeyMap {
public:
    /// Logs the lines it cannot read.
    void Load(const std::string& path);

    /// `key` is an SDL scan code.
    void SetKey(int key, bool down);
    /// `button` is SDL's number.
    void SetMouseButton(int button, bool down);
    /// `point` is one of the picture.
    void SetCursor(Vector2f point) { m_Cursor = point; }
    /// Also works the key "Mouse_Move".
    void MoveCursor(Vector2f point);
    void ReleaseAllKeys();

    /// Moves the fingers; once before each frame.
    void Update(Fingers& fingers);

private:
    /// A key, and the direction it drags in.
    using Pull = std::pair<int, Vector2f>;

    /// The keys that work one finger.
    struct Control {
        Vector2f center;
        std::vector<Pull> pulls;
        float reach = 0;
        bool slidesIn = false;
        bool followsCursor = false;       ///< Then the center is its place from there.
        std::optional<Vector2f> landing;  ///< Where a finger that has just come down beside the screen is bound.
    };

    bool ReadControl(const std::string& keyword, std::istream& values);
    /// Where the control's finger belongs; nowhere while none of its keys is worked.
    std::optional<Vector2f> FindPlace(const Control& control, Vector2f screen) const;
    void UpdateControl(Control& control, FingerID finger, Fingers& fingers) const;

    Vector2f m_Cursor;
    std::vector<Control> m_Controls;
    // In the order in which they were pressed.
    std::vector<int> m_Held;
    std::vector<int> m_Pressed;  ///< Since the last update, so that even the briefest press counts.
};

}  // namespace vexil
