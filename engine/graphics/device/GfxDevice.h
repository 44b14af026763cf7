#pragma once

#include <memory>
#include <optional>

#include "base/math/Color.h"
#include "base/math/Matrix4x4.h"
#include "base/math/Vector4.h"
#include "engine/graphics/device/FrameStats.h"
#include "engine/graphics/device/GfxTypes.h"
#include "engine/graphics/device/StateCache.h"
#include "engine/graphics/device/VertexArrays.h"
#include "engine/graphics/image/Image.h"
#include "platform/ScreenOrientation.h"

namespace vexil {

class DynamicVBO;
class GLSurface;
struct RenderSurface;
struct RenderSurfaceDesc;

struct GfxFogParams {
    FogMode mode;
    ColorRGBAf color;
    float start, end;  ///< Distances from the eye, for linear fog.
    float density;     ///< For exponential fog.
};

struct GfxMaterialParams {
    ColorRGBAf ambient, diffuse, specular, emission;
    float shininess;  ///< 0 to 1.
};

/// A fixed-function light, in world space.
struct GfxLight {
    Vector4f position;  ///< With w = 0, the direction in which the light travels.
    Vector4f spotDirection;
    ColorRGBAf color;  ///< Multiplied by the intensity already.
    float quadraticAttenuation = 0;
    std::optional<float> spotAngle;  ///< The whole cone, in degrees. Absent: not a spot light.
};

/// The pixels of one image with its mip chain, level after level.
struct TextureImage {
    const uint8_t* data;
    int width, height;
    TextureFormat format;
    int mipCount;
};

/// The OpenGL ES 1.1 fixed-function pipeline, through which everything is drawn.
///
/// It remembers what it last sent to GL and sends only changes, so that callers can apply a pass's whole state for
/// every object. Requests that OpenGL ES cannot meet are logged and replaced by something harmless. Main thread only.
class GfxDevice {
public:
    static constexpr GfxRenderer kRenderer = GfxRenderer::kOpenGLES1;

    /// The surface's GL context must be current, and the surface must outlive the device.
    explicit GfxDevice(GLSurface& screen);
    ~GfxDevice();

    /// Forgets everything the device believes about GL and brings GL to a known state. Matrices become the identity.
    void InvalidateState();

    // Frames.

    void PresentFrame();
    void ResetFrameStats() { m_Stats = {}; }
    FrameStats& GetFrameStats() { return m_Stats; }

    // Transforms.

    /// Also resets the world matrix. Both reach GL with the next draw or light.
    void SetViewMatrix(const Matrix4x4f& matrix);
    void SetWorldMatrix(const Matrix4x4f& matrix) { m_Cache.world = matrix; }
    /// On the screen, but not in a render texture, the picture is then turned by the screen orientation.
    void SetProjectionMatrix(const Matrix4x4f& matrix);
    const Matrix4x4f& GetViewMatrix() const { return m_Cache.view; }
    const Matrix4x4f& GetWorldMatrix() const { return m_Cache.world; }
    const Matrix4x4f& GetProjectionMatrix() const { return m_Cache.projection; }
    /// Front faces wind clockwise, unless the world matrix mirrors them.
    void SetWorldTransformFlags(NormalizationMode normalization, bool mirrored);

    /// Takes effect with the next projection matrix.
    void SetScreenOrientation(ScreenOrientation orientation) { m_ScreenOrientation = orientation; }
    /// How the picture lies on the current target; render textures are always upright.
    ScreenOrientation GetTargetOrientation() const;

    // The target's pixels. Rectangles are on the upright surface. A sharp screen has several pixels for each of them,
    // which no caller notices: they are drawn all and read as their mean.

    /// The nearest place between two pixels as they are drawn. So a sharp picture that moves slowly goes as evenly on a
    /// sharp screen as the rest of the picture.
    float SnapToPixel(float place) const;
    void SetViewport(const PixelRect& rect);
    const PixelRect& GetViewport() const { return m_Cache.viewport; }
    void SetScissorRect(const PixelRect& rect);
    void SetScissorEnabled(bool enabled);
    /// `flags` are GfxClearFlags. Ignores the write masks but not the scissor.
    void Clear(uint32_t flags, const ColorRGBAf& color, float depth = 1, int stencil = 0);
    /// Fills `rgba` with four bytes per pixel, bottom row first.
    bool ReadPixels(const PixelRect& rect, uint8_t* rgba);
    /// The same as an RGBA32 image, turned back so that the picture is upright.
    ImageBuffer ReadPicture(const PixelRect& rect);

    // Render states. Equal descriptions share one object, which lives as long as the process.

    static const GfxBlendState* CreateBlendState(const GfxBlendState& state);
    static const GfxDepthState* CreateDepthState(const GfxDepthState& state);
    static const GfxRasterState* CreateRasterState(const GfxRasterState& state);
    /// Null changes nothing in GL, but makes the next state be compared value by value.
    void SetBlendState(const GfxBlendState* state, float alphaReference);
    void SetDepthState(const GfxDepthState* state);
    void SetRasterState(const GfxRasterState* state);

    // Lighting and fog.

    void SetLighting(bool enabled, ColorMaterialMode colorMaterial);
    void SetMaterial(const GfxMaterialParams& material);
    /// The colour of vertices that bring none, and of the next immediate-mode vertices.
    void SetColor(const ColorRGBAf& color);
    void SetAmbient(const ColorRGBAf& color);
    /// GL moves the light by the current view and world matrices, so the world matrix should be the identity.
    void SetLight(int index, const GfxLight& light);
    void DisableLights(int firstIndex);
    void SetFog(const GfxFogParams& fog);
    void DisableFog();
    bool HasFog() const { return m_Fog.has_value(); }
    /// GL measures fog at the corners of a triangle, and counts those behind the eye as if they lay in front. From here
    /// to EndFogPastEye, a texture unit measures it at each pixel. False, with nothing changed, if there is no fog or
    /// the pass leaves no unit free.
    bool BeginFogPastEye();
    void EndFogPastEye();

    // Textures.

    /// A new texture name. Needs no device and may be called on any thread.
    static TextureID CreateTextureID();
    bool IsTextureName(TextureID texture) const;
    void DeleteTexture(TextureID texture);
    void SetTextureParams(TextureID texture, FilterMode filter, TextureWrapMode wrap, int anisotropy, bool hasMipMaps);
    /// Leaves out the `skipLevels` largest levels, but never the last one. Formats that GL lacks are converted.
    void UploadTexture2D(TextureID texture, TextureDimension dimension, const TextureImage& image, int skipLevels);
    /// Replaces a rectangle of one level with uncompressed pixels.
    void UploadTextureSubData2D(TextureID texture, int level, const PixelRect& rect, TextureFormat format,
                                const uint8_t* data);
    /// OpenGL ES 1.1 has neither kind, so these two only report that.
    void UploadTextureCube();
    void UploadTexture3D();

    // Texture units.

    void SetTexture(int unit, TextureID texture);
    void SetTextureBias(int unit, float bias);
    void SetTextureConstantColor(int unit, const ColorRGBAf& color);
    void SetTextureCombiners(int unit, CombinerWord color, CombinerWord alpha);
    /// Reaches GL with the next draw, as it may depend on the world matrix.
    void SetTextureTransform(int unit, TexGenMode texGen, const Matrix4x4f& matrix);
    void DisableTextureUnits(int firstUnit);

    /// OpenGL ES has no texture-coordinate generation, so positions or normals are fed to a unit as coordinates and
    /// its matrix does the rest. These have one bit for each enabled unit that works so.
    uint32_t GetPositionTexGenUnits() const { return m_Cache.positionTexGenUnits; }
    uint32_t GetNormalTexGenUnits() const { return m_Cache.normalTexGenUnits; }

    // Geometry. See also VBO.

    DynamicVBO& GetDynamicVBO() { return *m_DynamicVBO; }
    VertexArrays& GetVertexArrays() { return m_VertexArrays; }
    /// Draws from the arrays that are set up.
    void Draw(const DrawCall& call);

    void ImmediateBegin(Topology topology);
    void ImmediateColor(const ColorRGBAf& color);
    void ImmediateTexCoordAll(float s, float t);
    void ImmediateVertex(float x, float y, float z);
    void ImmediateEnd();

    // Render targets.

    /// Null when the device cannot make such a surface.
    std::unique_ptr<RenderSurface> CreateRenderColorSurface(const RenderSurfaceDesc& desc, RenderTextureFormat format);
    std::unique_ptr<RenderSurface> CreateRenderDepthSurface(const RenderSurfaceDesc& desc, DepthBufferFormat format);
    /// Invalidates the device's state, bar the matrices and rectangles, unless `surface` is null.
    void DestroyRenderSurface(std::unique_ptr<RenderSurface> surface);
    /// Two nulls select the screen. False when the surfaces were current already.
    bool SetRenderTargets(const RenderSurface* color, const RenderSurface* depth);
    /// Copies a rectangle of the picture, upright, to the corner of `color`. Its axes are the picture's, but it is
    /// measured from the corner that the surface starts at. The target, the matrices and the rectangles stay as they
    /// are; a pass must be set anew.
    void GrabIntoRenderSurface(const RenderSurface& color, const RenderSurface& depth, const PixelRect& rect);
    /// Null while the screen is the target.
    const RenderSurface* GetActiveRenderColorSurface() const { return m_ActiveColor; }
    const RenderSurface* GetActiveRenderDepthSurface() const { return m_ActiveDepth; }
    RenderTextureFormat GetCurrentTargetFormat() const;
    /// All of the current target.
    PixelRect GetTargetRect() const;
    size_t GetRenderTextureBytes() const { return m_RenderTextureBytes; }

private:
    /// What decides where on the target a draw lands.
    struct Placement {
        Matrix4x4f view, world, projection;
        PixelRect viewport, scissorRect;
        bool isScissorEnabled;
    };

    Placement GetPlacement() const;
    void SetPlacement(const Placement& placement);

    void SetColorMask(uint32_t mask);
    void SetDepthWrite(bool write);
    void SetBlendFunction(const GfxBlendState& state);
    void SetAlphaTest(CompareFunction function, float reference);
    void UploadFogCurves();

    void ApplyModelViewMatrix();
    void ActivateTextureUnit(int unit);
    void BindTextureForEditing(TextureID texture);
    void UpdateTexGenUnits(int unit);
    void ApplyTextureMatrices();
    Matrix4x4f ComputeTextureMatrix(const TextureUnitCache& unit) const;

    int GetTargetSharpness() const;
    /// Sends the viewport and the scissor anew if the target's sharpness is not what it was.
    void FollowSharpness(int previous);
    bool TargetHasColor() const;
    uint32_t GetFramebuffer();
    void DeleteFramebuffer();

    GLSurface& m_Screen;
    ScreenOrientation m_ScreenOrientation = ScreenOrientation::kPortrait;
    StateCache m_Cache;
    FrameStats m_Stats;
    std::optional<GfxFogParams> m_Fog;
    const TextureID m_FogCurves = CreateTextureID();  ///< How thick the fog is along the way; a row for each FogMode.

    VertexArrays m_VertexArrays;
    std::unique_ptr<DynamicVBO> m_DynamicVBO;
    ImmediateVertexList m_Immediate;

    uint32_t m_Framebuffer = 0;                         ///< Shared by all render textures; made on first use.
    const TextureID m_GrabScratch = CreateTextureID();  ///< Has pixels only during a grab.
    const RenderSurface* m_ActiveColor = nullptr;
    const RenderSurface* m_ActiveDepth = nullptr;
    size_t m_RenderTextureBytes = 0;
};

/// Null before InitializeGfxDevice. Without a device, assets can be built, read and written, but not drawn.
inline GfxDevice* gGfxDevice = nullptr;

inline GfxDevice& GetGfxDevice() {
    return *gGfxDevice;
}

/// Fills gGraphicsCaps and creates the one device.
void InitializeGfxDevice(GLSurface& screen);
/// All textures, shaders and vertex buffers must be gone by now.
void ShutdownGfxDevice();

}  // namespace vexil
