#pragma once

#include <string>

#include "engine/animation/curves/AnimationCurve.h"
#include "engine/object/PPtr.h"

// The curves of a clip, each with the address of what it drives. A path such as "Hip/Leg" leads from the game object
// that plays the clip to one below it; an empty path is that game object itself.

namespace vexil {

/// Drives the local rotation, position or scale of a transform.
template <class T>
struct TransformCurve {
    std::string path;
    BasicCurve<T> curve;
    mutable uint32_t bindingHash = 0;  ///< Of its `BindingKey`; 0 until first bound.

    static const char* GetTypeString() { return std::is_same_v<T, Quaternionf> ? "QuaternionCurve" : "Vector3Curve"; }

    template <class TransferFunction>
    void Transfer(TransferFunction& transfer) {
        transfer.Transfer(curve, "curve");
        transfer.Transfer(path, "path");
        if constexpr (TransferFunction::kIsReading) bindingHash = 0;
    }
};

using QuaternionCurve = TransformCurve<Quaternionf>;
using Vector3Curve = TransformCurve<Vector3f>;

/// Drives a float or boolean field of a component, or one number of a renderer's material.
struct FloatCurve {
    std::string path;
    std::string attribute;               ///< Field names joined by "."; for materials see `MaterialBinding`.
    ClassID classID = ClassID::kObject;  ///< Of the component, or `kMaterial`.
    PPtr<Object> script;                 ///< Tells the script components of a game object apart.
    AnimationCurve curve;
    mutable uint32_t bindingHash = 0;

    static const char* GetTypeString() { return "FloatCurve"; }

    template <class TransferFunction>
    void Transfer(TransferFunction& transfer) {
        transfer.Transfer(curve, "curve");
        transfer.Transfer(attribute, "attribute");
        transfer.Transfer(path, "path");
        transfer.Transfer(classID, "classID");
        transfer.TransferAs(script, "script", "PPtr<MonoScript>");
        if constexpr (TransferFunction::kIsReading) bindingHash = 0;
    }
};

}  // namespace vexil
