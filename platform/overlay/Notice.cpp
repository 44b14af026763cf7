/*
 * Shows a line of text on a plate at the top or bottom edge for 2.5 seconds. Show sets the end
 * time, and Update has to be called again and again to notice that it has passed.
 */
#include "platform/overlay/Notice.h"

#include "base/Clock.h"
#include "platform/overlay/Canvas.h"
#include "platform/overlay/SystemFont.h"

namespace vexil {

constexpr double kSecondsOnScreen = 2.5;
constexpr float kNoticeHeight = 20;

void Notice::Show(std::string text) {
    m_Text = std::move(text);
    m_EndTime = TimeSinceLaunch() + kSecondsOnScreen;
    Present();
}

void Notice::Update() {
    // Moves the end along with the clock, so the full time is left after the last update while
    // held.
    if (m_IsHeld) m_EndTime = TimeSinceLaunch() + kSecondsOnScreen;
    if (TimeSinceLaunch() >= m_EndTime) Withdraw();
}

void Notice::Draw(Canvas& canvas) const {
    using namespace overlay_style;
    const Vector2f screen = canvas.GetSize();
    const float width = MeasureText(m_Text, kSmallSize) + 2 * kNoticeHeight;
    const Rectf box{(screen.x - width) / 2, isAtTop ? 0 : screen.y - kNoticeHeight, width, kNoticeHeight};
    canvas.DrawPlate(box, false);
    canvas.DrawLabel(m_Text, box, Canvas::Align::kCenter, {kSmallSize, kText});
}

}  // namespace vexil
