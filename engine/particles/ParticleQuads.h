#pragma once

#include <span>

#include "base/math/Matrix4x4.h"
#include "base/math/Rect.h"
#include "engine/graphics/device/VertexChannels.h"
#include "engine/particles/Particle.h"

namespace vexil {

/// From the centre of a unit square to a corner.
inline constexpr float kHalfQuadDiagonal = 0.70710677f;

enum class ParticleRenderMode : int32_t {
    kBillboard = 0,        ///< A square that faces the camera.
    kStretchForward = 1,   ///< A streak ahead of the particle.
    kSortedBillboard = 2,  ///< Squares, drawn back to front.
    kStretchBackward = 3,  ///< A streak behind the particle, turned toward the eye.
    kHorizontal = 4,       ///< A square in the simulation space's x-z plane.
    kVertical = 5,         ///< An upright square, turned toward the camera.
};

/// Plays the tiles of a texture over a particle's life: left to right, then downward.
struct UVAnimation {
    int32_t xTile = 1;
    int32_t yTile = 1;
    float cycles = 1;  ///< How often the tiles are played.

    uint32_t GetFrameCount() const;
    Rectf GetFrameRect(uint32_t frame) const;

    static const char* GetTypeString() { return "UVAnimation"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);
};

/// How particles are drawn.
struct ParticleLook {
    ParticleRenderMode mode = ParticleRenderMode::kBillboard;
    float lengthScale = 2;          ///< A streak's length for each unit of size...
    float velocityScale = 0;        ///< ...and for each unit of speed.
    float cameraVelocityScale = 0;  ///< The share of the camera's velocity that streaks are relative to.
    float maxParticleSize = 0.25f;  ///< As a share of the viewport's width.
    UVAnimation uvAnimation{};

    /// From one end of a particle's streak to the other, when it moves with `velocity`.
    Vector3f GetStreak(const Vector3f& velocity, float size) const;
};

/// The camera as seen from the simulation space.
struct ParticleView {
    Matrix4x4f toCamera{};
    Vector3f cameraForward = Vector3f::kZAxis;
    Vector3f cameraVelocity{};
    /// The view is `widthAtEye + widthPerDistance * distance` wide.
    float widthAtEye = 0;
    float widthPerDistance = 0;
};

struct ParticleVertex {
    static constexpr VertexChannelMask kChannels = ChannelBit(kChannelPosition) | ChannelBit(kChannelNormal) |
                                                   ChannelBit(kChannelColor) | ChannelBit(kChannelTexCoord0);

    Vector3f position;  ///< In camera space.
    Vector3f normal;
    ColorRGBA32 color;
    Vector2f uv;
};
static_assert(sizeof(ParticleVertex) == GetVertexByteSize(ParticleVertex::kChannels));

/// Writes four vertices for each particle, clockwise from the top left. An unknown mode gives billboards.
void BuildParticleQuads(std::span<const Particle> particles, const ParticleLook& look, const ParticleView& view,
                        ParticleVertex* vertices);

/// The farthest comes first; equally far ones keep their order. Main thread only.
void SortParticlesByDepth(ParticleArray& particles, const Matrix4x4f& toCamera);

}  // namespace vexil
