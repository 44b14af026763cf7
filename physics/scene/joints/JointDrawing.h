#pragma once

// The figures that several kinds of joint draw. Their colours have no alpha.

#include "physics/scene/DebugGeometryBuffer.h"
#include "physics/scene/joints/Joint.h"

namespace ph {

using JointColors = std::array<uint32_t, 3>;

/// For each side, of its three axes.
inline constexpr std::array<JointColors, 2> kJointFrameColors{
    {{0x902020, 0x209020, 0x202090}, {0xE05050, 0x50E050, 0x5050E0}}};
inline constexpr JointColors kJointCrossColors{0xFF0000, 0x00FF00, 0x0000FF};
inline constexpr uint32_t kJointAxisColor = 0xFFFFFF;
inline constexpr uint32_t kJointGapColor = 0xFFFF00;
inline constexpr uint32_t kJointLimitColor = 0xFF0000;
inline constexpr uint32_t kJointExceededColor = 0xFFD000;
inline constexpr uint32_t kJointPointerColor = 0xFF00D0;

/// Arrows along the normal, binormal and axis of both frames, and a line between their anchors.
void drawJointFrames(DebugGeometryBuffer& buffer, const std::array<JointFrame, 2>& frames, float size);

/// Three lines through a point, along the world's axes.
void drawCross(DebugGeometryBuffer& buffer, const PhVec3& center, float size,
               const JointColors& colors = kJointCrossColors);

/// A cross, and an axis that runs from `back` sizes behind its centre to one in front.
void drawCrossAndAxis(DebugGeometryBuffer& buffer, const PhVec3& center, const PhVec3& axis, float size, float back);

/// The arc between two angles about a frame's axis, with a spoke at each end that lights up if `angle` is beyond it.
void drawLimitArc(DebugGeometryBuffer& buffer, const JointFrame& frame, float radius, float low, float high,
                  float angle, int segments = 12);

}  // namespace ph
