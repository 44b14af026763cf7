/*
 * Gives scripts the touches and the acceleration, both as counts and as single entries by index.
 * An index out of range raises an exception in the script.
 */
#include "engine/input/Touches.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterInputBindings() {
    InternalCalls calls("Input");
    calls.Add<&GetActiveTouchCount>("get_touchCount");
    calls.Add("GetTouch", [](int index) {
        Touch touch;
        if (!GetTouchByIndex(index, touch)) RaiseVexilException("Index out of bounds.");
        return touch;
    });

    calls.Add<&GetCurrentAcceleration>("get_acceleration");
    calls.Add("get_accelerationEventCount", [] { return static_cast<int>(GetAccelerationEvents().size()); });
    calls.Add("GetAccelerationEvent", [](int index) {
        // The cast covers negative indices too: -1 becomes the largest `size_t` and fails the
        // test.
        if (static_cast<size_t>(index) >= GetAccelerationEvents().size()) RaiseVexilException("Index out of bounds.");
        return GetAccelerationEvents()[index];
    });
}

}  // namespace vexil
