#pragma once

#include <functional>
#include <map>
#include <optional>
#include <span>

#include "platform/PlatformTouch.h"
#include "platform/window/Picture.h"

namespace vexil {

/// One of the things that can touch the screen.
struct FingerID {
    enum class Source { kTouchScreen, kMouse, kKeys };

    Source source;
    int64_t number = 0;

    auto operator<=>(const FingerID&) const = default;
};

/// Turns presses, moves and releases into touches with an identity, a history and a tap count. Points are those of
/// the picture. Moves and releases of a finger that is not down are ignored.
class Fingers {
public:
    /// Gets each change at once, together with all touches, the changed one included.
    using Listener = std::function<void(std::span<const PlatformTouch> changed, std::span<const PlatformTouch> all)>;

    /// `picture` must outlive this.
    Fingers(const Picture& picture, Listener listener) : m_Picture(picture), m_Listener(std::move(listener)) {}

    /// An overlay under the finger takes the press, and the game never hears of it.
    void Press(FingerID finger, Vector2f point);
    void Move(FingerID finger, Vector2f point);
    void Release(FingerID finger);
    void CancelAll();

    bool IsDown(FingerID finger) const { return m_Down.contains(finger); }
    const Picture& GetPicture() const { return m_Picture; }

private:
    int CountTaps(Vector2f location) const;
    void Report(FingerID finger, TouchPhase phase, Vector2f location);

    const Picture& m_Picture;
    Listener m_Listener;
    std::map<FingerID, PlatformTouch> m_Down;
    std::optional<PlatformTouch> m_LastEnded;
    TouchHandle m_LastHandle = 0;
};

}  // namespace vexil
