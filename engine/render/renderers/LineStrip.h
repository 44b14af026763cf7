#pragma once

#include <span>

#include "base/math/Matrix4x4.h"
#include "engine/graphics/device/VertexArrays.h"

namespace vexil {

/// Five colours spread evenly from the start of a line to its end.
struct Gradient {
    static const char* GetTypeString() { return "Gradient"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer) {
        constexpr std::array kNames = {"m_Color[0]", "m_Color[1]", "m_Color[2]", "m_Color[3]", "m_Color[4]"};
        for (size_t i = 0; i < m_Color.size(); ++i) transfer.Transfer(m_Color[i], kNames[i]);
    }

    /// `t` runs from 0 to 1.
    ColorRGBA32 Evaluate(float t) const;

    std::array<ColorRGBA32, 5> m_Color;
};

/// How a ribbon looks along its length.
struct LineParameters {
    float startWidth = 1;
    float endWidth = 1;
    ColorRGBA32 m_StartColor = ColorRGBA32::kWhite;
    ColorRGBA32 m_EndColor = ColorRGBA32::kWhite;
    const Gradient* gradient = nullptr;  ///< Takes the place of the two colours.
};

/// How far from its point an edge may reach at a corner, in half widths. Where a line turns by more than 133 degrees,
/// the ribbon folds over.
inline constexpr float kLongestMitre = 2.5f;
inline constexpr int kMaxVerticesPerLinePoint = 4;

/// Writes a triangle strip that follows at least two points, faces the camera and keeps its width round corners. Gives
/// the number of its vertices, which are in camera space: two for each point, or four at a fold. `u` runs along the
/// line.
int BuildLineStrip(const LineParameters& line, const Matrix4x4f& toCamera, std::span<const Vector3f> points,
                   ColoredVertex* vertices, bool orthographic = false);

/// Builds and draws the strip for the current camera. `toWorld` takes the points to world space.
void DrawLineStrip(const LineParameters& line, const Matrix4x4f& toWorld, std::span<const Vector3f> points,
                   const ChannelAssigns& bindings);

}  // namespace vexil
