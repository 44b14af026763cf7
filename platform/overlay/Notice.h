#pragma once

#include <string>

#include "platform/overlay/Overlay.h"

namespace vexil {

/// One line at the bottom of the screen that goes away by itself and takes no input.
class Notice final : public Overlay {
public:
    /// Replaces any that is showing.
    void Show(std::string text);
    /// Withdraws it when its time is up.
    void Update();

    void Draw(Canvas& canvas) const override;
    bool HandleTap(Vector2f, Vector2f) override { return false; }
    bool WantsKeys() const override { return false; }

private:
    std::string m_Text;
    double m_EndTime = 0;
};

}  // namespace vexil
