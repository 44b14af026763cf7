/*
 * Gives scripts the spherical interpolation of two vectors, with `t` clamped, so that 1.5 counts
 * as 1.
 */
#include "base/math/Vector3.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterVector3Bindings() {
    InternalCalls calls("Vector3");
    calls.AllowInConstructors();
    calls.Add("INTERNAL_CALL_Slerp",
              [](const Vector3f& from, const Vector3f& to, float t) { return Slerp(from, to, Clamp01(t)); });
}

}  // namespace vexil
