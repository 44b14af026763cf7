/*
 * Pools temporary render textures by their exact description. A request is first made concrete,
 * then served from the free list or by a new texture, which stays in m_Taken until it is released.
 * Released textures move to the free list with the current frame number, and GarbageCollect, which
 * also advances that number, destroys those left idle too long.
 */
#include "engine/graphics/texture/RenderBufferManager.h"

#include <algorithm>
#include <bit>

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/texture/CameraView.h"

namespace vexil {
namespace {

// Two positive sides need no camera. Otherwise only a side equal to kCameraSize is replaced, so
// 256 by -1 keeps its width and takes the camera's height. Cube maps must state their size.
bool ResolveSize(TempBufferDesc& desc) {
    if (desc.width > 0 && desc.height > 0) {
        return !desc.isCubemap || (desc.width == desc.height && std::has_single_bit(static_cast<uint32_t>(desc.width)));
    }
    const std::optional<CameraView> camera = GetCurrentCameraView();
    if (desc.isCubemap || !camera) return false;
    if (desc.width == TempBufferDesc::kCameraSize) desc.width = camera->pixelWidth;
    if (desc.height == TempBufferDesc::kCameraSize) desc.height = camera->pixelHeight;
    return true;
}

TempBufferDesc Describe(const RenderTexture& texture) {
    return {texture.GetDataWidth(),   texture.GetDataHeight(), texture.GetDepthFormat(),
            texture.GetColorFormat(), texture.IsCubemap(),     texture.IsPowerOfTwo()};
}

void Destroy(PPtr<RenderTexture> texture) {
    if (RenderTexture* loaded = texture.GetIfLoaded()) Object::DeleteObject(loaded);
}

}  // namespace

RenderBufferManager& GetRenderBufferManager() {
    static RenderBufferManager manager;
    return manager;
}

RenderTexture* RenderBufferManager::GetTempBuffer(TempBufferDesc desc) {
    // Must precede the search: SetColorFormat stores a concrete format, so a description that
    // still said kDefault would not match the textures made for it.
    if (desc.colorFormat == RenderTextureFormat::kDefault) desc.colorFormat = GetGfxDevice().GetCurrentTargetFormat();
    if (!ResolveSize(desc)) return nullptr;

    RenderTexture* texture = TakeFreeBuffer(desc);
    if (!texture) texture = &CreateBuffer(desc);
    m_Taken.emplace_back(texture);
    return texture;
}

RenderTexture* RenderBufferManager::TakeFreeBuffer(const TempBufferDesc& desc) {
    const auto match = std::ranges::find_if(m_Free, [&](const FreeBuffer& buffer) {
        const RenderTexture* texture = buffer.texture.GetIfLoaded();
        return texture && Describe(*texture) == desc;
    });
    if (match == m_Free.end()) return nullptr;

    // Fetched before the erase, which invalidates the iterator.
    RenderTexture* texture = match->texture.GetIfLoaded();
    m_Free.erase(match);
    // The last borrower may have changed how it is sampled.
    texture->GetSettings() = {.m_WrapMode = TextureWrapMode::kClamp};
    texture->ApplySettings();
    texture->SetIsUpsideDown(false);
    return texture;
}

// The setters work because a new texture has no surfaces yet; AwakeAfterLoad comes last, to
// reconcile the complete description.
RenderTexture& RenderBufferManager::CreateBuffer(const TempBufferDesc& desc) {
    RenderTexture& texture = CreateObject<RenderTexture>();
    texture.SetHideFlags(kHideFlagNoSave);
    texture.SetName(Format("TempBuffer %d", ++m_CreatedCount));
    texture.SetIsPowerOfTwo(desc.isPowerOfTwo);
    texture.SetWidth(desc.width);
    texture.SetHeight(desc.height);
    texture.SetColorFormat(desc.colorFormat);
    texture.SetDepthFormat(desc.depthFormat);
    texture.SetIsCubemap(desc.isCubemap);
    texture.AwakeAfterLoad(AwakeMode::kCreated);
    return texture;
}

void RenderBufferManager::ReleaseTempBuffer(RenderTexture* texture) {
    if (!texture) return;
    // The erase count doubles as an ownership check. A foreign texture or a second release finds
    // no entry and stays out of the free list, so one texture cannot be lent to two borrowers.
    if (std::erase(m_Taken, PPtr(texture)) == 0) {
        LogError("Attempting to release RenderTexture that were not gotten as a temp buffer", texture->GetInstanceID());
        return;
    }
    // Appending keeps the list ordered by return frame, which lets GarbageCollect stop at the
    // first entry that is young enough.
    m_Free.push_back({texture, m_Frame});
}

void RenderBufferManager::GarbageCollect() {
    ++m_Frame;
    // A texture returned in frame 10 survives frame 25, where the difference is 15, and goes in
    // frame 26. The unsigned subtraction stays correct when the counter wraps.
    while (!m_Free.empty() && m_Frame - m_Free.front().returnFrame > kIdleFrames) {
        Destroy(m_Free.front().texture);
        m_Free.erase(m_Free.begin());
    }
}

void RenderBufferManager::Cleanup() {
    // The list is emptied before the first texture is destroyed, so the loop walks a separate
    // copy.
    for (const PPtr<RenderTexture> texture : std::exchange(m_Taken, {})) Destroy(texture);
    for (const FreeBuffer& buffer : std::exchange(m_Free, {})) Destroy(buffer.texture);
}

}  // namespace vexil
