#pragma once

#include "engine/graphics/texture/Texture2D.h"

namespace vexil {

/// A stack of slices, one image each. OpenGL ES 1.1 cannot sample it.
class Texture3D final : public Texture2D {
    VEXIL_CLASS(Texture3D, Texture2D)

public:
    /// All three sides must be powers of two.
    bool InitTexture(int width, int height, TextureFormat format, uint32_t flags, int depth) override;
    TextureDimension GetDimension() const override { return TextureDimension::k3D; }

private:
    void UploadTexture() override;
};

}  // namespace vexil
