#pragma once

#include <string>

#include "platform/overlay/Overlay.h"

namespace vexil {

/// One line at an edge of the screen that goes away by itself and takes no input.
class Notice final : public Overlay {
public:
    /// Replaces any that is showing.
    void Show(std::string text);
    /// Withdraws it when its time is up.
    void Update();
    /// While it is held it stays, and its time begins anew when it is let go.
    void SetHeld(bool held) { m_IsHeld = held; }

    bool isAtTop = false;

    void Draw(Canvas& canvas) const override;
    bool HandleTap(Vector2f, Vector2f) override { return false; }
    bool WantsKeys() const override { return false; }

private:
    std::string m_Text;
    double m_EndTime = 0;
    bool m_IsHeld = false;
};

}  // namespace vexil
