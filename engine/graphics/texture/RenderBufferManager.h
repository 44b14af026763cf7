#pragma once

#include "engine/graphics/texture/RenderTexture.h"
#include "engine/object/PPtr.h"

namespace vexil {

/// What is asked of a temporary render texture.
struct TempBufferDesc {
    /// In place of a side: that of the current camera's rectangle.
    static constexpr int kCameraSize = -1;

    int width = kCameraSize;
    int height = kCameraSize;
    DepthBufferFormat depthFormat = DepthBufferFormat::kNoDepth;
    RenderTextureFormat colorFormat = RenderTextureFormat::kARGB32;
    bool isCubemap = false;
    bool isPowerOfTwo = false;

    bool operator==(const TempBufferDesc&) const = default;
};

/// Lends out render textures and keeps the returned ones for a while, so that asking for the same shape every frame
/// creates nothing after the first.
class RenderBufferManager {
public:
    /// A returned texture that nobody asks for again within this many frames is destroyed.
    static constexpr uint32_t kIdleFrames = 15;

    /// Null when the size cannot be told, or does not suit a cube map.
    RenderTexture* GetTempBuffer(TempBufferDesc desc);
    /// Null is ignored.
    void ReleaseTempBuffer(RenderTexture* texture);

    /// Once a frame.
    void GarbageCollect();
    /// Destroys all textures, lent out or not.
    void Cleanup();

private:
    struct FreeBuffer {
        PPtr<RenderTexture> texture;
        uint32_t returnFrame;
    };

    RenderTexture* TakeFreeBuffer(const TempBufferDesc& desc);
    RenderTexture& CreateBuffer(const TempBufferDesc& desc);

    std::vector<FreeBuffer> m_Free;  ///< Oldest first.
    std::vector<PPtr<RenderTexture>> m_Taken;
    int m_CreatedCount = 0;
    uint32_t m_Frame = 0;
};

RenderBufferManager& GetRenderBufferManager();

}  // namespace vexil
