#include "platform/overlay/Notice.h"

#include "base/Clock.h"
#include "platform/overlay/Canvas.h"
#include "platform/overlay/PixelFont.h"

namespace vexil {

constexpr double kSecondsOnScreen = 2.5;
constexpr float kNoticeHeight = 18;

void Notice::Show(std::string text) {
    m_Text = std::move(text);
    m_EndTime = TimeSinceLaunch() + kSecondsOnScreen;
    Present();
}

void Notice::Update() {
    if (TimeSinceLaunch() >= m_EndTime) Withdraw();
}

void Notice::Draw(Canvas& canvas) const {
    const float width = MeasureText(m_Text) + kNoticeHeight;
    const Rectf box{(canvas.GetWidth() - width) / 2, 0, width, kNoticeHeight};
    canvas.Fill(box, overlay_colors::kPanel);
    canvas.DrawLabel(m_Text, box, Canvas::Align::kCenter, 1, overlay_colors::kHighlight);
}

}  // namespace vexil
