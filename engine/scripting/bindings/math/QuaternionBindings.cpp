/*
 * Supplies the scripts' quaternion functions, with checks and conversions of the arguments around
 * the engine's math. `FindLookRotation` can also be called from native code.
 */
#include "engine/scripting/bindings/math/QuaternionBindings.h"

#include "base/Log.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

std::optional<Quaternionf> FindLookRotation(const Vector3f& forward, const Vector3f& up) {
    Quaternionf rotation;
    if (LookRotation(forward, up, rotation)) return rotation;
    // Reached when the two directions span no plane, as with `forward` (0, 2, 0) and `up` (0, 1,
    // 0): z is then turned straight to `forward`.
    if (Magnitude(forward) > Vector3f::kEpsilon) return FromToRotation(Vector3f::kZAxis, forward);
    return std::nullopt;
}

void RegisterQuaternionBindings() {
    InternalCalls calls("Quaternion");
    calls.AllowInConstructors();
    calls.Add("INTERNAL_CALL_Inverse", [](const Quaternionf& rotation) { return Inverse(rotation); });
    calls.Add<FromToRotation>("INTERNAL_CALL_FromToRotation");
    calls.Add<EulerToQuaternion>("INTERNAL_CALL_Internal_FromEulerRad");
    // Normalized first, since scripts can pass a quaternion of any length.
    calls.Add("INTERNAL_CALL_Internal_ToEulerRad",
              [](const Quaternionf& rotation) { return QuaternionToEuler(NormalizeQuaternionSafe(rotation)); });
    // Scripts pass degrees first and then the axis; the engine wants the axis first and radians,
    // so 180 becomes pi.
    calls.Add("INTERNAL_CALL_AngleAxis",
              [](float degrees, const Vector3f& axis) { return AxisAngleToQuaternionSafe(axis, Deg2Rad(degrees)); });
    calls.Add("INTERNAL_CALL_Slerp",
              [](const Quaternionf& from, const Quaternionf& to, float t) { return Slerp(from, to, Clamp01(t)); });
    calls.Add("INTERNAL_CALL_LookRotation", [](const Vector3f& forward, const Vector3f& up) {
        const std::optional<Quaternionf> rotation = FindLookRotation(forward, up);
        // A zero vector does not stop the script: it gets a message and no rotation.
        if (!rotation) LogInfo("Look rotation viewing vector is zero");
        return rotation.value_or(Quaternionf::kIdentity);
    });
}

}  // namespace vexil
