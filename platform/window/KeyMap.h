#pragma once

#include <set>
#include <string>
#include <vector>

#include "platform/window/Fingers.h"

namespace vexil {

/// Lets keys stand in for fingers, so that a game made for two thumbs can be played at a desk. The map is a text file:
///
///     stick W A S D  70 60  40    # up, left, down, right: drag a finger 40 points away from (70, 60)
///     tap Left_Shift  240 30      # hold a finger on (240, 30)
///
/// Keys go by their place on the keyboard and SDL's name for it, with "_" for a blank. Points are counted as scripts
/// count them, from the bottom left.
class KeyMap {
public:
    /// Logs the lines it cannot read.
    void Load(const std::string& path);

    /// `key` is an SDL scan code.
    void SetKey(int key, bool down);
    void ReleaseAllKeys();

    /// Moves the fingers; once before each frame. A stick's finger comes down on its centre and leaves it a frame
    /// later.
    void Update(Fingers& fingers);

private:
    /// The keys that work one finger.
    struct Control {
        Vector2f center;
        std::vector<std::pair<int, Vector2f>> pulls;  ///< Each key, and the direction it drags in.
        float reach = 0;
    };

    bool ReadControl(const std::string& keyword, std::istream& values);
    void UpdateControl(const Control& control, FingerID finger, Fingers& fingers) const;

    std::vector<Control> m_Controls;
    std::set<int> m_Held;
    std::set<int> m_Pressed;  ///< Since the last update, so that even the briefest press counts.
};

}  // namespace vexil
