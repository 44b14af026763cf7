#pragma once

#include "engine/graphics/device/VertexChannels.h"
#include "engine/mesh/SkinInfluence.h"

namespace vexil {

/// One mesh to deform. Nothing is checked: bone indices must be below the bone count, and the arrays long enough.
struct SkinningJob {
    Matrix4x4f rootMatrix;                     ///< Applied after each bone's; from the world to the output's space.
    std::span<const Matrix4x4f> boneMatrices;  ///< From each bone's space to the world.
    std::span<const Matrix4x4f> bindPoses;     ///< One for each bone.
    SkinInfluences skin;                       ///< Without any, no vertex is written.

    /// The interleaved layout of both input and output. It includes the position. Normals are not normalised again; a
    /// tangent is skinned only along with a normal, and is otherwise not written.
    VertexChannelMask channels = ChannelBit(kChannelPosition);
    const uint8_t* input = nullptr;
    uint8_t* output = nullptr;
    size_t vertexCount = 0;

    AABB* bounds = nullptr;  ///< If set, receives the bounds of the skinned positions.
};

/// Moves each vertex by the weighted sum of its bones' matrices. Normals stay square to a surface that these stretch.
/// Main thread only.
void RunSkinningJob(const SkinningJob& job);

}  // namespace vexil
