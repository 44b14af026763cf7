#pragma once

#include <string_view>

#include "engine/animation/AnimationClip.h"

namespace vexil {

inline constexpr std::string_view kLocalRotationAttribute = "m_LocalRotation";
inline constexpr std::string_view kLocalPositionAttribute = "m_LocalPosition";
inline constexpr std::string_view kLocalScaleAttribute = "m_LocalScale";

/// Names one animated property below a game object. Its strings lie in the clip that it was made from.
struct BindingKey {
    uint32_t hash;
    ClassID classID;
    PPtr<Object> script;
    std::string_view path;
    std::string_view attribute;

    /// `cachedHash` is filled if it is 0, and trusted otherwise.
    static BindingKey Make(std::string_view path, ClassID classID, std::string_view attribute, PPtr<Object> script,
                           uint32_t& cachedHash);

    bool operator==(const BindingKey&) const = default;

    struct Hash {
        size_t operator()(const BindingKey& key) const { return key.hash; }
    };
};

/// A curve with fewer than two keys leaves its property alone.
template <class T>
bool IsDriving(const BasicCurve<T>& curve) {
    return curve.GetKeyCount() >= 2;
}

/// Calls `visit(key, curve)` for the clip's rotation, position, scale and float curves, in that order.
template <class Visitor>
void ForEachCurve(const AnimationClip& clip, Visitor visit) {
    const auto visitAll = [&](const auto& records, std::string_view attribute) {
        for (const auto& record : records) {
            visit(BindingKey::Make(record.path, ClassID::kTransform, attribute, nullptr, record.bindingHash),
                  record.curve);
        }
    };
    visitAll(clip.m_RotationCurves, kLocalRotationAttribute);
    visitAll(clip.m_PositionCurves, kLocalPositionAttribute);
    visitAll(clip.m_ScaleCurves, kLocalScaleAttribute);
    for (const FloatCurve& record : clip.m_FloatCurves) {
        visit(BindingKey::Make(record.path, record.classID, record.attribute, record.script, record.bindingHash),
              record.curve);
    }
}

}  // namespace vexil
