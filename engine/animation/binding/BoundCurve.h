#pragma once

#include "engine/animation/binding/MaterialBinding.h"
#include "engine/scene/Transform.h"

namespace vexil {

/// The property that a curve drives, found in a hierarchy. Writing to it tells nobody.
struct BoundCurve {
    enum class Kind : uint8_t { kRotation, kPosition, kScale, kFloatField, kBoolField, kMaterial };

    /// Whether the property takes the values of a curve of `T`.
    template <class T>
    bool Takes() const {
        if constexpr (std::is_same_v<T, Quaternionf>) return kind == Kind::kRotation;
        if constexpr (std::is_same_v<T, Vector3f>) return kind == Kind::kPosition || kind == Kind::kScale;
        return IsField() || kind == Kind::kMaterial;
    }

    /// A component whose field was written must be awakened.
    bool IsField() const { return kind == Kind::kFloatField || kind == Kind::kBoolField; }

    Transform& GetTransform() const { return static_cast<Transform&>(*component); }

    void Write(const Quaternionf& rotation) const {
        GetTransform().EditLocalRotation() = NormalizeQuaternionSafe(rotation);
    }
    void Write(const Vector3f& vector) const;
    void Write(float value) const;

    Component* component = nullptr;
    Kind kind = Kind::kFloatField;
    bool isInScriptInstance = false;  ///< `fieldOffset` counts from the managed instance, not from the component.
    uint32_t fieldOffset = 0;         ///< Bytes.
    MaterialBinding material;
    uint32_t stateMask = 0;  ///< Bit i: state i of the blend list has a curve for this property.
    size_t pathStep = 0;     ///< Where its path ends in the `AnimationBindings`.
    bool isInPlace = true;   ///< Otherwise it has left its path, and the clips let go of it until it is back.

private:
    /// Null for a script that has lost its instance.
    std::byte* FindField(size_t size) const;
};

}  // namespace vexil
