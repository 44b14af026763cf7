#pragma once

#include <bitset>

#include "engine/input/InputEvent.h"

// The mouse that scripts and the GUI see on a touch screen: each finger that goes down on it holds down one more
// button, and the pointer is midway between these fingers.

namespace vexil {

/// By their IDs.
using FingerSet = std::bitset<16>;

/// Once per frame, after the touches have advanced.
void EmulateMouseFromTouches();

/// The fingers that are down on it.
FingerSet GetFingersOnMouse();

/// An event of no type at the pointer's place.
InputEvent FillMouseEventFromInput();

/// Where the mouse events go; without a sink they are dropped.
void SetInputEventSink(void (*sink)(const InputEvent& event));

void ResetMouseEmulation();

}  // namespace vexil
