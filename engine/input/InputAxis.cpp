/*
 * Turns a frame of input into the number an axis holds, and stores the settings of an axis by
 * field name. Update reads keys, mouse, joystick or window movement from the InputManager passed
 * in and leaves the result in value and rawValue. Key axes build on the value of the frame before;
 * the other types work theirs out afresh.
 */
#include "engine/input/InputAxis.h"

#include <algorithm>
#include <cmath>

#include "engine/input/InputManager.h"
#include "engine/transfer/Transfer.h"

namespace vexil {
namespace {

/// Keys are stored by name.
template <class TransferFunction>
void TransferKey(TransferFunction& transfer, int& key, const char* field, MetaFlags flags = kMetaNone) {
    std::string name = KeyToString(key);
    transfer.Transfer(name, field, flags);
    // Writing leaves the key alone. Reading turns an unknown name into 0, which is no key.
    if constexpr (TransferFunction::kIsReading) key = StringToKey(name);
}

/// The next value of an axis whose positive key is held.
float Rise(const InputAxis& axis, float value, float deltaTime) {
    if (axis.snap && value < 0) return 0;
    value += deltaTime * axis.sensitivity;
    // While still on the far side of 0, the return speed helps too. With sensitivity and gravity 3
    // and a frame of 0.02 seconds, -0.5 goes to -0.44, then to -0.38.
    if (value < 0) value += deltaTime * axis.gravity;
    return std::min(value, 1.0f);
}

void FollowKeys(InputAxis& axis, const InputManager& input, float deltaTime) {
    const bool positive = input.GetKey(axis.positiveKey) || input.GetKey(axis.altPositiveKey);
    const bool negative = input.GetKey(axis.negativeKey) || input.GetKey(axis.altNegativeKey);
    const auto direction = static_cast<float>(positive - negative);

    axis.rawValue = direction;
    if (direction != 0) {
        // Multiplying by the direction before and after lets Rise treat a held negative key like a
        // positive one.
        axis.value = direction * Rise(axis, direction * axis.value, deltaTime);
    } else if (!positive) {
        // Reached only with neither side held. With both held the value stays where it is.
        axis.value = std::copysign(std::max(std::abs(axis.value) - deltaTime * axis.gravity, 0.0f), axis.value);
    }
}

float ApplyDeadZone(float value, float dead) {
    const float size = std::abs(value);
    if (size > 1) return std::copysign(1.0f, value);
    // Stretches what lies beyond the dead zone so that the value starts from 0 without a jump:
    // with dead at 0.19, 0.595 becomes 0.5.
    return size <= dead ? 0 : std::copysign((size - dead) / (1 - dead), value);
}

}  // namespace

template <class TransferFunction>
void InputAxis::Transfer(TransferFunction& transfer) {
    transfer.Transfer(name, "m_Name");
    transfer.Transfer(descriptiveName, "descriptiveName");
    transfer.Transfer(descriptiveNegativeName, "descriptiveNegativeName");
    TransferKey(transfer, negativeKey, "negativeButton", kMetaSimple);
    TransferKey(transfer, positiveKey, "positiveButton", kMetaSimple);
    TransferKey(transfer, altNegativeKey, "altNegativeButton");
    TransferKey(transfer, altPositiveKey, "altPositiveButton");
    transfer.Transfer(gravity, "gravity");
    transfer.Transfer(dead, "dead");
    transfer.Transfer(sensitivity, "sensitivity", kMetaSimple);
    transfer.Transfer(snap, "snap");
    transfer.Transfer(invert, "invert");
    transfer.Align();
    transfer.Transfer(type, "type", kMetaSimple);
    transfer.Transfer(axis, "axis");
    transfer.Transfer(joyNum, "joyNum");
}
VEXIL_INSTANTIATE_TRANSFER(InputAxis);

void InputAxis::Update(const InputManager& input, float deltaTime) {
    // The stored value is already inverted. Undoing that first lets a key axis carry on from it in
    // the direction of its keys.
    if (invert) value = -value;

    switch (type) {
        case Type::kKeys: FollowKeys(*this, input, deltaTime); break;
        case Type::kMouseMovement:
            rawValue = input.mouseDelta[axis];
            value = rawValue * sensitivity;
            break;
        case Type::kJoystick:
            rawValue = input.GetJoystickAxis(joyNum, axis);
            value = ApplyDeadZone(rawValue * sensitivity, dead);
            break;
        case Type::kWindowShake:
            rawValue = input.windowShakeDelta[axis];
            value = rawValue * sensitivity;
            break;
    }

    if (invert) {
        value = -value;
        rawValue = -rawValue;
    }
}

}  // namespace vexil
