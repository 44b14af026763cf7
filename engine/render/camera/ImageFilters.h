#pragma once

#include <memory>

#include "engine/object/PPtr.h"
#include "engine/scene/Component.h"

namespace vexil {

class Material;
class RenderTexture;

/// A component's way of turning one picture into another. A null texture is the screen. `destination` shows `source`
/// already, so a filter that draws nothing passes it on.
struct ImageFilter {
    PPtr<Component> component;
    void (*render)(Component& component, RenderTexture* source, RenderTexture* destination);

    bool operator==(const ImageFilter&) const = default;
};

/// The filters that a camera's picture passes on its way to the camera's target, in the order of their components.
class ImageFilters {
public:
    static constexpr int kAllPasses = -1;

    ~ImageFilters() { ReleaseFirstTarget(); }

    void AddFilter(const ImageFilter& filter);
    void RemoveFilter(const ImageFilter& filter);

    /// If there are filters, borrows the texture that the current camera renders into for them.
    void Prepare();
    /// Null unless prepared.
    RenderTexture* GetFirstTarget() const;
    /// Runs the chain and gives the textures back. A filter may destroy the camera, and so this object.
    void DoRender(RenderTexture* destination);
    void ReleaseFirstTarget();

    /// Covers `destination` with one or all passes of a material, whose "_MainTex" becomes `source`. Of its own target
    /// it covers only the current camera's part. A source that is upside down comes out upright.
    static void Blit(RenderTexture* source, RenderTexture* destination, Material& material, int pass = kAllPasses);
    static void BlitCopy(RenderTexture* source, RenderTexture* destination);

private:
    using Chain = std::vector<ImageFilter>;

    static void DrawQuad(bool flipped);

    /// Replaced and never changed, so that a run in progress can hold on to its chain without copying it.
    std::shared_ptr<const Chain> m_Filters = std::make_shared<Chain>();
    PPtr<RenderTexture> m_FirstTarget;
};

}  // namespace vexil
