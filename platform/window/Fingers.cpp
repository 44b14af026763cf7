/*
 * Keeps an entry in `m_Down` for each finger that the game knows to be down. A press goes to the
 * overlays first and makes an entry only if none takes it; moves and the release then work on that
 * entry. Every change passes through `Report`, which updates the entry before it calls the
 * listener. The touch that ended last is kept aside, for counting taps.
 */
#include "platform/window/Fingers.h"

#include <ranges>
#include <utility>
#include <vector>

#include "base/Clock.h"
#include "platform/overlay/Overlay.h"

namespace vexil {
namespace {

/// A press this soon (seconds) after a release and this near (points) to it continues a run of taps.
constexpr double kTapInterval = 0.35;
constexpr float kTapRadius = 20;

bool OfferToOverlays(Vector2f point, Vector2f screen) {
    // A copy, because a tap may close its overlay.
    const std::vector<Overlay*> overlays = Overlay::GetPresented();
    for (Overlay* overlay : overlays | std::views::reverse) {
        if (overlay->HandleTap(point, screen)) return true;
    }
    return false;
}

}  // namespace

void Fingers::Press(FingerID finger, Vector2f point) {
    // If the finger is still down, its old touch ends first, so the listener sees an end for that
    // handle before the new one begins.
    Release(finger);
    // Without an entry in `m_Down`, the later moves and the release of this finger come to
    // nothing.
    if (OfferToOverlays(point, m_Picture.GetSize())) return;

    const Vector2f location = m_Picture.ToView(point);
    m_Down[finger] = {
        .handle = ++m_LastHandle, .location = location, .previousLocation = location, .tapCount = CountTaps(location)};
    Report(finger, TouchPhase::kBegan, location);
}

void Fingers::Move(FingerID finger, Vector2f point) {
    const Vector2f location = m_Picture.ToView(point);
    // A move that leads nowhere is not reported.
    if (IsDown(finger) && location != m_Down[finger].location) Report(finger, TouchPhase::kMoved, location);
}

void Fingers::Release(FingerID finger) {
    if (!IsDown(finger)) return;
    Report(finger, TouchPhase::kEnded, m_Down[finger].location);
    // Taken out only after the report, so that the listener still finds the touch among all. The
    // entry also carries the time of the release by then.
    m_LastEnded = m_Down.extract(finger).mapped();
}

void Fingers::CancelAll() {
    while (!m_Down.empty()) {
        // Copies, since the entry is erased below. A cancelled touch does not become
        // `m_LastEnded`, so it counts for no run of taps.
        const auto [finger, touch] = *m_Down.begin();
        Report(finger, TouchPhase::kCancelled, touch.location);
        m_Down.erase(finger);
    }
}

int Fingers::CountTaps(Vector2f location) const {
    // After a first tap released at 10.0, a press at 10.3 and 12 points away gives 2; one at 10.4
    // starts again at 1.
    const bool continuesRun = m_LastEnded && TimeSinceLaunch() - m_LastEnded->timestamp <= kTapInterval &&
                              Magnitude(location - m_LastEnded->location) <= kTapRadius;
    return continuesRun ? m_LastEnded->tapCount + 1 : 1;
}

void Fingers::Report(FingerID finger, TouchPhase phase, Vector2f location) {
    PlatformTouch& touch = m_Down[finger];
    touch.phase = phase;
    // The old location moves to `previousLocation`. At a release both become equal, as the finger
    // has not moved since the last report.
    touch.previousLocation = std::exchange(touch.location, location);
    touch.timestamp = TimeSinceLaunch();

    std::vector<PlatformTouch> all;
    for (const PlatformTouch& down : m_Down | std::views::values) all.push_back(down);
    m_Listener({&touch, 1}, all);
}

}  // namespace vexil
