/*
 * Keeps a camera's filters in component order and runs the rendered picture through them. Prepare
 * borrows a texture for the scene, then DoRender hands the picture from filter to filter and gives
 * the textures back. Adding and removing swap in a new chain, so a run under way keeps the one it
 * started with. Blit, which does the drawing, leaves its destination active.
 */
#include "engine/render/camera/ImageFilters.h"

#include "base/Log.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/texture/RenderBufferManager.h"
#include "engine/render/camera/Camera.h"
#include "engine/render/camera/DeviceMatrices.h"
#include "engine/render/camera/RenderManager.h"
#include "engine/render/camera/Viewport.h"

namespace vexil {
namespace {

// A component that is not loaded or has no game object sorts as -1, ahead of those with an index.
int GetOrderKey(const ImageFilter& filter) {
    const Component* component = filter.component.GetIfLoaded();
    return component && component->GetGameObject() ? component->GetGameObject()->IndexOfComponent(*component) : -1;
}

void SelectDestination(RenderTexture* destination) {
    RenderTexture::SetActive(destination);
    const Camera* camera = GetRenderManager().GetCurrentCamera();
    // Two nulls match as well, so a camera without a target texture stays inside its own rectangle
    // on the screen.
    if (camera && camera->GetTargetTexture() == destination) {
        SetViewportFromRect(camera->GetPhysicalViewportRect());
    } else {
        GetGfxDevice().SetViewport(GetGfxDevice().GetTargetRect());
    }
}

}  // namespace

void ImageFilters::AddFilter(const ImageFilter& filter) {
    const auto chain = std::make_shared<Chain>(*m_Filters);
    // Searching from the back puts a newcomer behind its equals: among keys 0, 2 and 5, a filter
    // of key 2 goes between 2 and 5.
    auto place = chain->end();
    while (place != chain->begin() && GetOrderKey(place[-1]) > GetOrderKey(filter)) --place;
    chain->insert(place, filter);
    m_Filters = chain;
}

void ImageFilters::RemoveFilter(const ImageFilter& filter) {
    const auto chain = std::make_shared<Chain>(*m_Filters);
    std::erase(*chain, filter);
    m_Filters = chain;
}

void ImageFilters::Prepare() {
    ReleaseFirstTarget();
    if (m_Filters->empty() || !gGraphicsCaps.CanRenderToAnySize()) return;
    m_FirstTarget = GetRenderBufferManager().GetTempBuffer({.depthFormat = DepthBufferFormat::kDepth24});
}

RenderTexture* ImageFilters::GetFirstTarget() const {
    return m_FirstTarget.GetIfLoaded();
}

void ImageFilters::ReleaseFirstTarget() {
    GetRenderBufferManager().ReleaseTempBuffer(std::exchange(m_FirstTarget, nullptr).GetIfLoaded());
}

void ImageFilters::DoRender(RenderTexture* destination) {
    if (!GetFirstTarget()) return;

    // Scripts may change or destroy anything, so from here on only copies and references that cannot dangle are used.
    const std::shared_ptr<const Chain> filters = m_Filters;
    const PPtr<RenderTexture> last = destination;
    // Taken out of the member, so that the destructor finds nothing to release if a filter
    // destroys the camera.
    PPtr<RenderTexture> source = std::exchange(m_FirstTarget, nullptr);
    PPtr<RenderTexture> spare;
    RenderBufferManager& pool = GetRenderBufferManager();

    if (filters->empty()) BlitCopy(source.GetIfLoaded(), destination);  // The last one left while the scene was drawn.
    // Two textures serve a chain of any length: of three filters, the first draws from A to B, the
    // second from B to A and the third from A to the destination. A lone filter needs no spare.
    for (const ImageFilter& filter : *filters) {
        // Compared by address, since an equal filter may stand in the chain twice.
        const bool isLast = &filter == &filters->back();
        if (!isLast && !spare.GetIfLoaded()) spare = pool.GetTempBuffer({});

        RenderTexture* output = (isLast ? last : spare).GetIfLoaded();
        // Also carries the picture onwards when the filter's component is gone.
        BlitCopy(source.GetIfLoaded(), output);
        if (Component* component = filter.component.GetIfLoaded()) {
            filter.render(*component, source.GetIfLoaded(), output);
        }
        std::swap(source, spare);
    }
    pool.ReleaseTempBuffer(source.GetIfLoaded());
    pool.ReleaseTempBuffer(spare.GetIfLoaded());
}

void ImageFilters::Blit(RenderTexture* source, RenderTexture* destination, Material& material, int pass) {
    static const FastPropertyName kMainTex("_MainTex");
    SelectDestination(destination);
    if (source && material.HasProperty(kMainTex)) material.SetTexture(kMainTex, source);

    // With two passes, -1, 0 and 1 are accepted. A refused pass still leaves the destination
    // active.
    if (pass < kAllPasses || pass >= material.GetPassCount()) {
        LogError("Invalid pass number for Graphics.Blit");
        return;
    }
    // A negative texel height marks the source as upside down; the quad then samples at 1 - y.
    const bool flipped = source && source->GetTexelSize().y < 0;
    const DeviceMatricesScope matrices;
    LoadFullScreenOrthoMatrix();
    for (int index = 0; index < material.GetPassCount(); ++index) {
        if ((pass == kAllPasses || pass == index) && material.SetPass(index)) DrawQuad(flipped);
    }
}

void ImageFilters::BlitCopy(RenderTexture* source, RenderTexture* destination) {
    Material* material = GetBuiltinShaderMaterial("Internal-BlitCopy.shader");
    if (source && material) Blit(source, destination, *material);
}

void ImageFilters::DrawQuad(bool flipped) {
    constexpr float kDepth = 0.1f;
    GfxDevice& device = GetGfxDevice();
    device.ImmediateBegin(Topology::kQuads);
    device.ImmediateColor(ColorRGBAf::kWhite);
    for (const auto [x, y] : {Vector2f{0, 0}, {0, 1}, {1, 1}, {1, 0}}) {
        device.ImmediateTexCoordAll(x, flipped ? 1 - y : y);
        device.ImmediateVertex(x, y, kDepth);
    }
    device.ImmediateEnd();
}

}  // namespace vexil
