#pragma once

#include "engine/graphics/texture/Texture2D.h"

namespace vexil {

/// Six square faces, in the order +X, -X, +Y, -Y, +Z, -Z. OpenGL ES 1.1 cannot sample it, so it stays in memory.
class Cubemap final : public Texture2D {
    VEXIL_CLASS(Cubemap, Texture2D)

public:
    static constexpr int kFaceCount = 6;

    /// The sides must be equal powers of two. There are always six images.
    bool InitTexture(int width, int height, TextureFormat format, uint32_t flags = kNoMipMap,
                     int imageCount = kFaceCount) override;
    TextureDimension GetDimension() const override { return TextureDimension::kCube; }

private:
    void UploadTexture() override;
};

}  // namespace vexil
