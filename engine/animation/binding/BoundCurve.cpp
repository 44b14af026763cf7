/*
 * Stores sampled values in the place that was bound: a transform's vector, the raw bytes of a
 * field, or a material property.
 */
#include "engine/animation/binding/BoundCurve.h"

#include <cstring>

#include "engine/animation/binding/AnimatedScripts.h"
#include "engine/render/renderers/Renderer.h"

namespace vexil {
namespace {

/// A curve sets a boolean while it is further than this from zero.
constexpr float kTruthThreshold = 0.001f;

}  // namespace

// Call only if `Takes<Vector3f>()`: whatever is not a position is written as a scale.
void BoundCurve::Write(const Vector3f& vector) const {
    Transform& transform = GetTransform();
    if (kind == Kind::kPosition) {
        transform.EditLocalPosition() = vector;
    } else {
        transform.EditLocalScale() = vector;
        transform.UpdateScaleKind();
    }
}

void BoundCurve::Write(float value) const {
    const auto store = [this](auto content) {
        if (std::byte* field = FindField(sizeof content)) std::memcpy(field, &content, sizeof content);
    };
    switch (kind) {
        case Kind::kFloatField: return store(value);
        // -0.5 sets the field to true, 0.0005 to false.
        case Kind::kBoolField: return store(std::abs(value) > kTruthThreshold);
        default: return material.Write(static_cast<Renderer&>(*component), value);
    }
}

std::byte* BoundCurve::FindField(size_t size) const {
    // The offset counts from the `Object` base, so the pointer is converted before bytes are
    // added.
    if (!isInScriptInstance) return reinterpret_cast<std::byte*>(static_cast<Object*>(component)) + fieldOffset;
    const std::span<std::byte> instance = GetAnimatedScripts()->GetInstanceMemory(*component);
    // A float at offset 12 needs 16 bytes of instance memory; with less, `store` writes nothing.
    return fieldOffset + size <= instance.size() ? &instance[fieldOffset] : nullptr;
}

}  // namespace vexil
