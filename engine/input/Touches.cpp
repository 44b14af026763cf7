/*
 * Gathers touch events and accelerometer samples and shows scripts one steady picture per frame.
 * ProcessTouches writes events into slots stamped with the frame being gathered; AdvanceTouchFrame
 * completes that frame, raises the counter and lets the emulated mouse follow. Readers then pick
 * the slots whose stamp is one behind the counter. Events must therefore not come in while a frame
 * is being read, since a new stamp takes a slot out of the picture.
 */
#include "engine/input/Touches.h"

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "base/Log.h"
#include "engine/host/ScreenManager.h"
#include "engine/input/MouseEmulation.h"

namespace vexil {
namespace {

using enum TouchPhase;

constexpr size_t kMaxTouches = 16;

struct TouchSlot : Touch {
    bool IsDown() const { return handle != 0 && IsLive(phase); }
    // A touch with a deferred end still counts as down, but its finger has left, so later events
    // with the same handle need another slot.
    bool AwaitsEvents() const { return IsDown() && !deferredEnd; }

    TouchHandle handle = 0;   ///< 0 while the slot is free.
    uint32_t frameStamp = 0;  ///< The frame for which the slot was last brought up to date.
    double lastTimestamp = 0;
    TouchLanding landing;
    std::optional<TouchPhase> deferredEnd;  ///< The end of a touch that scripts have yet to see begin.
};

struct TouchInput {
    std::array<TouchSlot, kMaxTouches> slots;
    // Starts at 1 so that the stamp 0 of an unused slot never counts as up to date.
    uint32_t frame = 1;  ///< The frame that events are being gathered for.

    std::vector<AccelerationEvent> samples;
    std::optional<double> lastSampleTime;
    uint32_t lastSampleFrame = 0;
};

TouchInput gInput;

bool IsUpToDate(const TouchSlot& slot) {
    return slot.frameStamp == gInput.frame;
}

bool IsInThisFrame(const TouchSlot& slot) {
    return slot.handle != 0 && slot.frameStamp + 1 == gInput.frame;
}

/// Gives a slot that had no event its phase for the coming frame.
void CarryOver(TouchSlot& slot, TouchPhase phase) {
    // A touch cancelled after it moved in this frame keeps that movement.
    if (!IsUpToDate(slot)) slot.deltaPosition = {};
    slot.phase = phase;
    slot.deferredEnd.reset();
    slot.frameStamp = gInput.frame;
}

/// Null when all slots are taken by other fingers.
TouchSlot* FindSlot(TouchHandle handle) {
    for (TouchSlot& slot : gInput.slots) {
        if (slot.handle == handle && slot.AwaitsEvents()) return &slot;
    }
    const auto free = std::ranges::find(gInput.slots, TouchHandle{0}, &TouchSlot::handle);
    if (free == gInput.slots.end()) return nullptr;

    free->handle = handle;
    // The ID is the slot's index, which GetTouchLanding uses to find the slot again.
    free->fingerId = static_cast<int32_t>(free - gInput.slots.begin());
    return free;
}

/// A frame shows the first phase that a touch had in it, unless a more telling one follows.
void MergePhase(TouchSlot& slot, TouchPhase phase) {
    // Scripts must see a touch begin before it ends, so the end waits for a frame. Otherwise an
    // end replaces any phase, while a movement replaces only kStationary.
    if (!IsLive(phase) && slot.phase == kBegan) {
        slot.deferredEnd = phase;
    } else if (!IsLive(phase) || (phase == kMoved && slot.phase == kStationary)) {
        slot.phase = phase;
    }
}

void RecordEvent(TouchSlot& slot, const PlatformTouch& touch) {
    if (touch.phase == kBegan) slot.lastTimestamp = touch.timestamp;
    // The first event of a frame starts the sums anew; later ones add to them.
    if (touch.phase == kBegan || !IsUpToDate(slot)) {
        slot.phase = touch.phase;
        slot.deltaPosition = {};
        slot.deltaTime = 0;
    } else {
        MergePhase(slot, touch.phase);
    }

    const float scale = GetScreenManager().GetContentScale();
    slot.position = MapTouchToScreen(touch.location * scale);
    // Both points are mapped before subtracting, so the movement follows the turned screen as
    // well.
    slot.deltaPosition += slot.position - MapTouchToScreen(touch.previousLocation * scale);
    // Also clears the end time left by the slot's former touch.
    if (touch.phase == kBegan) slot.landing = {slot.position, touch.timestamp};
    if (slot.deferredEnd) slot.landing.endTime = touch.timestamp;
    slot.deltaTime += static_cast<float>(std::max(touch.timestamp - slot.lastTimestamp, 0.0));
    slot.tapCount = touch.tapCount;
    slot.lastTimestamp = touch.timestamp;
    slot.frameStamp = gInput.frame;
}

}  // namespace

void InputInit() {
    gInput = {};
    ResetMouseEmulation();
}

void ResetTouchTable() {
    gInput.slots = {};
}

void ProcessTouches(std::span<const PlatformTouch> changed, std::span<const PlatformTouch> all) {
    for (TouchSlot& slot : gInput.slots) {
        // An ended touch keeps its slot until its last frame is over. Freeing comes before the
        // events so that new fingers can have the slot.
        if (!IsUpToDate(slot) && !IsLive(slot.phase)) slot.handle = 0;
    }
    for (const PlatformTouch& touch : changed) {
        if (TouchSlot* slot = FindSlot(touch.handle)) RecordEvent(*slot, touch);
    }
    for (TouchSlot& slot : gInput.slots) {
        // A deferred end is no stale touch, so AwaitsEvents leaves it out.
        if (slot.AwaitsEvents() && std::ranges::count(all, slot.handle, &PlatformTouch::handle) == 0) {
            LogError("Stale touch detected!");
            CarryOver(slot, kCancelled);
        }
    }
}

void AdvanceTouchFrame() {
    for (TouchSlot& slot : gInput.slots) {
        // Must come before the counter rises, so that the stamp belongs to the frame being closed.
        // A tap that began and ended in frame 5 is skipped then, and gets its end when frame 6
        // closes.
        if (slot.IsDown() && !IsUpToDate(slot)) CarryOver(slot, slot.deferredEnd.value_or(kStationary));
    }
    ++gInput.frame;
    // The emulation reads through GetTouchByIndex, which finds the new picture only after the
    // counter has risen.
    EmulateMouseFromTouches();
}

int GetActiveTouchCount() {
    return static_cast<int>(std::ranges::count_if(gInput.slots, IsInThisFrame));
}

bool GetTouchByIndex(int index, Touch& touch) {
    int position = 0;
    for (const TouchSlot& slot : gInput.slots) {
        // Counts only slots in this frame, so indices have no gaps, and callers can loop until
        // this returns false.
        if (IsInThisFrame(slot) && position++ == index) {
            touch = slot;
            return true;
        }
    }
    return false;
}

TouchLanding GetTouchLanding(int fingerId) {
    return gInput.slots.at(fingerId).landing;
}

Vector2f MapTouchToScreen(Vector2f viewPixel) {
    const auto [x, y] = viewPixel;
    const ScreenManager& screen = GetScreenManager();
    // The screen's size is already that of the turned picture. For an upright view of 1080 by
    // 1920, the point (100, 200) becomes (100, 1720) in portrait and (200, 100) in landscape left.
    switch (screen.GetScreenOrientation()) {
        case ScreenOrientation::kPortrait: return {x, screen.GetHeight() - y};
        case ScreenOrientation::kPortraitUpsideDown: return {screen.GetWidth() - x, y};
        case ScreenOrientation::kLandscapeLeft: return {y, x};
        default: return {screen.GetWidth() - y, screen.GetHeight() - x};
    }
}

void OnAccelerometerSample(const Vector3f& acceleration, double timestamp) {
    // Old samples go only when a new frame brings its first one, so they outlast frames without
    // any.
    if (gInput.lastSampleFrame != gInput.frame) ClearAccelerationEvents();
    // The very first sample has none before it and gets 0.
    gInput.samples.push_back({acceleration, static_cast<float>(timestamp - gInput.lastSampleTime.value_or(timestamp))});
    gInput.lastSampleTime = timestamp;
    gInput.lastSampleFrame = gInput.frame;
}

std::span<const AccelerationEvent> GetAccelerationEvents() {
    return gInput.samples;
}

Vector3f GetCurrentAcceleration() {
    return gInput.samples.empty() ? Vector3f::kZero : gInput.samples.back().acceleration;
}

void ClearAccelerationEvents() {
    // The time of the last sample stays, so the next one still measures from it.
    gInput.samples.clear();
}

}  // namespace vexil
