#pragma once

#include <memory>
#include <optional>

#include "base/math/Color.h"
#include "base/math/Matrix4x4.h"
#include "base/math/Rect.h"
#include "engine/render/camera/ImageFilters.h"
#include "engine/render/loop/RenderingPath.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/TagManager.h"
#include "engine/transfer/BitField.h"

namespace vexil {

class BaseRenderer;
class Culler;
class RenderLayer;
class RenderLoop;
class Shader;

/// Looks at the scene along the +z axis of its transform, and draws it into a rectangle of the screen or of a texture.
///
/// Screen points are pixels from the bottom left of the picture, viewport points run from 0 to 1 across the camera's
/// rectangle, and the z of both is the distance in front of the camera.
class Camera final : public Behaviour {
    VEXIL_CLASS(Camera, Behaviour)
    VEXIL_DECLARE_TRANSFER()

public:
    enum class ClearFlags : uint32_t {
        kSkybox = 1,  ///< Without a skybox, as kSolidColor.
        kSolidColor = 2,
        kDepthOnly = 3,
        kNothing = 4,
    };

    /// The stored settings.
    struct Settings {
        ClearFlags clearFlags = ClearFlags::kSkybox;
        ColorRGBAf backgroundColor = ColorRGBAf::FromColorRGBA32({49, 77, 121, 5});
        Rectf viewport = {0, 0, 1, 1};  ///< As fractions of the target.
        float nearClip = 0.3f;
        float farClip = 1000;
        float fieldOfView = 60;  ///< Vertical, in degrees.
        bool orthographic = false;
        float orthographicSize = 100;  ///< Half the height of the view.
        float depth = 0;               ///< Cameras of a greater depth draw later.
        BitField cullingMask = {~0u};
        int32_t renderingPath = -1;  ///< A `RenderingPath`, or -1 for that of the player settings.
        PPtr<RenderTexture> targetTexture{};
    };

    /// The view to cull for, where that is not the camera's own.
    struct CullView {
        Vector3f position;
        Matrix4x4f worldToClip;
        bool usePVS = true;
        bool evenIfDisabled = false;
    };

    enum RenderFlags : uint32_t {
        kRenderEvenIfDisabled = 1,  ///< Otherwise a disabled camera stops after "OnPostRender".
        kRenderSetsTarget = 2,      ///< Otherwise it draws into the present target and viewport, without image filters.
    };

    Camera();
    ~Camera() override;

    static void InitializeClass();
    void Reset() override;
    void CheckConsistency() override;
    void AwakeAfterLoad(AwakeMode mode) override;

    const Settings& GetSettings() const { return m_Settings; }
    void SetSettings(const Settings& settings);
    float GetFieldOfView() const { return m_Settings.fieldOfView; }
    void SetFieldOfView(float degrees);
    float GetDepth() const { return m_Settings.depth; }
    uint32_t GetCullingMask() const { return m_Settings.cullingMask.m_Bits; }
    RenderTexture* GetTargetTexture() const;
    /// Objects on the layer are not drawn beyond that distance; 0 means the far plane.
    void SetLayerCullDistance(int layer, float distance) { m_LayerCullDistances[layer] = distance; }
    /// How far each layer reaches beyond the far plane.
    std::array<float, kLayerCount> GetLayerCullOffsets() const;
    /// The only one that a fixed-function device has, whichever the settings ask for.
    RenderingPath GetRenderingPath() const { return RenderingPath::kVertexLit; }
    /// Draws everything with `shader`; see RenderWithReplacementShader. Null goes back to the objects' own shaders.
    void SetReplacementShader(Shader* shader, std::string_view tag);

    // Matrices. Camera space looks down its -z axis.

    const Matrix4x4f& GetWorldToCameraMatrix() const { return GetMatrices().worldToCamera; }
    const Matrix4x4f& GetProjectionMatrix() const { return GetMatrices().projection; }
    const Matrix4x4f& GetWorldToClipMatrix() const { return GetMatrices().worldToClip; }
    Matrix4x4f GetCameraToWorldMatrix() const;
    /// All zeros if the projection is degenerate.
    Matrix4x4f GetClipToWorldMatrix() const;
    Matrix4x4f CalculateProjectionMatrix(float nearClip) const;
    Vector3f GetPosition() const;
    /// In units per second, between the last two renders.
    const Vector3f& GetVelocity() const { return m_Velocity; }

    // Rectangles, in pixels.

    /// The camera's part of its target texture or of the window.
    Rectf GetScreenViewportRect() const;
    /// The same, mirrored for the orientation of the current target; see Viewport.h.
    Rectf GetPhysicalViewportRect() const;
    /// Where the camera draws now: as above, or all of the texture that its image filters read.
    Rectf GetRenderTargetRect() const;
    /// Takes the aspect from the camera's rectangle.
    void ResetAspect();

    // Points. One that cannot be converted, such as one in the plane of the eye, gives zeros.

    Vector3f WorldToScreenPoint(const Vector3f& world, bool* succeeded = nullptr) const;
    Vector3f ScreenToWorldPoint(const Vector3f& screen) const;
    Vector3f ScreenToViewportPoint(const Vector3f& screen) const;
    Vector3f WorldToViewportPoint(const Vector3f& world) const {
        return ScreenToViewportPoint(WorldToScreenPoint(world));
    }
    /// In world units.
    float GetFarPlaneWidth() const;

    // Rendering. Both steps run scripts, which may destroy the camera.

    /// False if the camera has no area or no depth range; it then neither culls nor renders.
    bool IsValidToRender() const;
    /// Sends "OnPreCull" and finds what the camera sees, which is nothing while it is disabled; see `CullView`.
    void Cull();
    void CullWithParameters(const CullView& view);
    /// Draws what Cull found: clears, draws the scene between "OnPreRender" and "OnPostRender", then the render layers,
    /// the "OnRenderObject" scripts, the image filters and the GUI layer.
    void Render(uint32_t flags = kRenderSetsTarget);
    /// Only clears and draws what Cull found, with a replacement shader.
    void RenderWithShader(Shader& shader, std::string_view tag, uint32_t flags = kRenderSetsTarget);

    /// For this camera alone, until the end of its next render.
    void AddIntermediateRenderer(std::unique_ptr<BaseRenderer> renderer);
    RenderLoop& GetRenderLoop() const { return *m_RenderLoop; }

    /// That of its `Skybox` component, else the level's; may be null.
    Material* GetSkyboxMaterial() const;
    void AddRenderLayer(RenderLayer& layer);
    void RemoveRenderLayer(RenderLayer& layer);
    ImageFilters& GetImageFilters() { return m_ImageFilters; }

private:
    struct Matrices {
        Matrix4x4f worldToCamera, projection, worldToClip;
    };

    void AddToManager() override;
    void RemoveFromManager() override;
    void InvalidateMatrices() { m_Matrices.reset(); }
    const Matrices& GetMatrices() const;
    void UpgradeLegacyClearFlags();

    /// Sends "OnPreCull". False if the camera is then not to cull, or is gone.
    bool BeginCull(bool evenIfDisabled);
    void CullScene(const CullView& view);

    void BeginRender();
    /// Drops what was lent or requested for one render.
    void EndRender();
    void SetupRender(uint32_t flags);
    /// Sends what is drawn to the camera's target or, while they wait for the picture, to its image filters.
    void SelectTarget() const;
    void SetupShaderParameters() const;
    void ClearTarget(bool hasSkybox) const;
    void DrawScene(Shader* replacement, std::string_view tag);
    /// False if a script destroyed the camera.
    bool RenderAfterScene(bool withLayers);
    /// A camera that does not clear the screen draws on it directly, and the result is copied for its filters.
    bool NeedsScreenGrabForFilters() const;

    Settings m_Settings;
    std::array<float, kLayerCount> m_LayerCullDistances{};
    PPtr<Shader> m_ReplacementShader;
    std::string m_ReplacementTag;

    float m_Aspect = 1;
    mutable std::optional<Matrices> m_Matrices;
    Vector3f m_LastPosition;
    Vector3f m_Velocity;

    std::vector<PPtr<RenderLayer>> m_RenderLayers;
    ImageFilters m_ImageFilters;
    std::vector<std::unique_ptr<BaseRenderer>> m_IntermediateRenderers;
    std::shared_ptr<Culler> m_Culler;  ///< Shared with a cull in progress, which may outlive the camera.
    std::unique_ptr<RenderLoop> m_RenderLoop;
};

/// The first enabled camera whose game object is active and tagged "MainCamera"; else one that is off only because a
/// script is destroying it, or null.
Camera* FindMainCamera();

}  // namespace vexil
