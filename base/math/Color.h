#pragma once

#include <cstdint>

#include "base/math/Scalar.h"

namespace vexil {

/// A colour of four bytes, in the order that vertex buffers and textures hold them.
struct ColorRGBA32 {
    uint8_t r = 0, g = 0, b = 0, a = 0;

    static const ColorRGBA32 kWhite;

    bool operator==(const ColorRGBA32&) const = default;

    /// `weight` is in 256ths and at most 255, so the result may stay one step short of `to`.
    static constexpr ColorRGBA32 Lerp(ColorRGBA32 from, ColorRGBA32 to, int weight) {
        const auto mix = [weight](int c0, int c1) { return static_cast<uint8_t>(c0 + ((c1 - c0) * weight >> 8)); };
        return {mix(from.r, to.r), mix(from.g, to.g), mix(from.b, to.b), mix(from.a, to.a)};
    }
};

inline constexpr ColorRGBA32 ColorRGBA32::kWhite{255, 255, 255, 255};

/// A colour whose channels run from 0 to 1, and may overshoot. Scripts see the same sixteen bytes as Color.
struct ColorRGBAf {
    float r = 0, g = 0, b = 0, a = 0;

    static const ColorRGBAf kWhite, kBlack;

    static constexpr ColorRGBAf FromColorRGBA32(ColorRGBA32 c) {
        return {c.r / 255.0f, c.g / 255.0f, c.b / 255.0f, c.a / 255.0f};
    }

    /// Clamps and rounds each channel.
    constexpr ColorRGBA32 ToColorRGBA32() const {
        const auto pack = [](float channel) { return SaturatingCast<uint8_t>(Clamp01(channel) * 255 + 0.5f); };
        return {pack(r), pack(g), pack(b), pack(a)};
    }

    const float* GetPtr() const { return &r; }
    bool operator==(const ColorRGBAf&) const = default;

    constexpr ColorRGBAf operator+(const ColorRGBAf& c) const { return {r + c.r, g + c.g, b + c.b, a + c.a}; }
    constexpr ColorRGBAf operator*(const ColorRGBAf& c) const { return {r * c.r, g * c.g, b * c.b, a * c.a}; }
    constexpr ColorRGBAf operator*(float s) const { return {r * s, g * s, b * s, a * s}; }
};

inline constexpr ColorRGBAf ColorRGBAf::kWhite{1, 1, 1, 1};
inline constexpr ColorRGBAf ColorRGBAf::kBlack{0, 0, 0, 1};

constexpr ColorRGBAf Lerp(const ColorRGBAf& a, const ColorRGBAf& b, float t) {
    return a * (1 - t) + b * t;
}

}  // namespace vexil
