/*
 * Builds and inverts matrices for scripts; both calls are allowed in constructors.
 */
#include "base/math/Matrix4x4.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterMatrix4x4Bindings() {
    InternalCalls calls("Matrix4x4");
    calls.AllowInConstructors();
    calls.Add("INTERNAL_CALL_TRS", [](const Vector3f& position, const Quaternionf& rotation, const Vector3f& scale) {
        return Matrix4x4f().SetTRS(position, rotation, scale);
    });
    // The matrix is taken by value, so it can be inverted in place without changing the script's
    // own.
    calls.Add("INTERNAL_CALL_Inverse", [](Matrix4x4f matrix) {
        InvertMatrix4x4_Full(matrix, matrix);
        return matrix;
    });
}

}  // namespace vexil
