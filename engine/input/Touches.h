#pragma once

#include <optional>
#include <span>

#include "base/math/Vector3.h"
#include "platform/PlatformTouch.h"

// The touches and accelerometer samples that scripts read. The host reports them between frames, and
// `AdvanceTouchFrame` turns what it reported into a picture that holds still for a whole frame. Main thread only.

namespace vexil {

/// One finger in one frame. Scripts see the same bytes.
struct Touch {
    int32_t fingerId = 0;    ///< 0 to 15; the same for as long as the finger stays down.
    Vector2f position;       ///< In pixels from the bottom left of the picture.
    Vector2f deltaPosition;  ///< Since the last frame.
    float deltaTime = 0;     ///< The seconds that this movement took.
    int32_t tapCount = 0;
    TouchPhase phase = TouchPhase::kCancelled;
};

/// How a touch began.
struct TouchLanding {
    Vector2f place;
    double time = 0;
    std::optional<double> endTime;  ///< When the finger has already left, which scripts see in the next frame.
};

/// One sample of the accelerometer. Scripts see the same bytes.
struct AccelerationEvent {
    Vector3f acceleration;  ///< In g.
    float deltaTime = 0;    ///< Seconds since the sample before.
};

/// Both forget all touches and samples.
void InputInit();
inline void InputShutdown() {
    InputInit();
}

/// Forgets the touches, which scripts never see end.
void ResetTouchTable();

/// Records the touches that changed. A touch that is missing from `all` without having ended is cancelled.
void ProcessTouches(std::span<const PlatformTouch> changed, std::span<const PlatformTouch> all);

/// Starts a frame. A touch that began and ended since the last one shows as begun now and as ended in the next.
void AdvanceTouchFrame();

/// The touches of this frame, including those that ended in it.
int GetActiveTouchCount();
bool GetTouchByIndex(int index, Touch& touch);
/// Of a touch that has begun in this frame.
TouchLanding GetTouchLanding(int fingerId);

/// From pixels of the upright view, counted from its top left, to the engine's screen.
Vector2f MapTouchToScreen(Vector2f viewPixel);

/// `timestamp` is in seconds.
void OnAccelerometerSample(const Vector3f& acceleration, double timestamp);
/// The samples of the last frame that had any.
std::span<const AccelerationEvent> GetAccelerationEvents();
Vector3f GetCurrentAcceleration();
/// Forgets the samples; the current acceleration is zero until the next.
void ClearAccelerationEvents();

}  // namespace vexil
