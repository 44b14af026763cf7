/*
 * Turns the device's transform, target-pixel, render-state, material and light requests into
 * OpenGL ES 1.1 calls. A typical setter hands the new value to an entry of m_Cache and calls GL if
 * that entry reports a change. View and world matrices are merely stored until
 * ApplyModelViewMatrix multiplies them for a draw or a light. Blend, depth and raster states are
 * interned, so comparing pointers skips a repeated state before its fields are looked at. Code
 * that changes GL behind such a state, as Clear does, must null the remembered pointer;
 * InvalidateState empties the whole cache.
 */
#include "engine/graphics/device/GfxDevice.h"

#include <algorithm>
#include <set>

#include "base/Log.h"
#include "engine/graphics/device/DynamicVBO.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "platform/GL.h"
#include "platform/GLSurface.h"

namespace vexil {
namespace {

constexpr ColorRGBAf kNoLight = {0, 0, 0, 0};
constexpr float kMaxShininess = 128;
/// A "greater" test against so small a reference costs more than the few fragments it would save.
constexpr double kNegligibleAlphaReference = 0.01;

void SetEnabled(GLenum capability, bool enabled) {
    if (enabled) {
        gl.Enable(capability);
    } else {
        gl.Disable(capability);
    }
}

// Relies on CompareFunction listing its values from kNever on in GL's order, where the constants
// are consecutive. kDisabled has no GL counterpart, so callers sort it out first.
GLenum ToGL(CompareFunction function) {
    return GL_NEVER + static_cast<GLenum>(function) - static_cast<GLenum>(CompareFunction::kNever);
}

GLenum ToGL(BlendFactor factor) {
    // Indexed by the enumerator, so the order must be that of BlendFactor. Constant factors have
    // no entry; FindBlendProblem turns them away before SetBlendFunction gets here.
    static constexpr GLenum kFactors[] = {GL_ZERO,
                                          GL_ONE,
                                          GL_DST_COLOR,
                                          GL_SRC_COLOR,
                                          GL_ONE_MINUS_DST_COLOR,
                                          GL_SRC_ALPHA,
                                          GL_ONE_MINUS_SRC_COLOR,
                                          GL_DST_ALPHA,
                                          GL_ONE_MINUS_DST_ALPHA,
                                          GL_SRC_ALPHA_SATURATE,
                                          GL_ONE_MINUS_SRC_ALPHA};
    return kFactors[static_cast<size_t>(factor)];
}

/// Why OpenGL ES cannot blend so; null if it can.
const char* FindBlendProblem(BlendFactor source, BlendFactor destination) {
    using enum BlendFactor;
    if (IsConstantBlendFactor(source) || IsConstantBlendFactor(destination)) {
        return "Blend mode with constant color/alpha are not supported by OpenGLES!";
    }
    // In OpenGL ES 1.1 the destination may not be scaled by its own colour, nor the source by its
    // own, which is why the two sides have different lists.
    if (destination == kDstColor || destination == kOneMinusDstColor || destination == kSrcAlphaSaturate) {
        return "Blend mode not supported by OpenGLES! Check destination factor";
    }
    if (source == kSrcColor || source == kOneMinusSrcColor) {
        return "Blend mode not supported by OpenGLES! Check source factor";
    }
    return nullptr;
}

/// An exact rotation about the view axis.
Matrix4x4f QuarterTurnMatrix(int quarterTurns) {
    // One table serves as sine and, read one place further on, as cosine. For 1 turn the sine is
    // kSines[1] = 1 and the cosine kSines[2] = 0; for 3 turns they are -1 and kSines[4] = 0. The
    // argument must be 0 to 3. Whole numbers keep the matrix free of rounding errors.
    constexpr float kSines[] = {0, 1, 0, -1, 0};
    Matrix4x4f turn;
    turn.Get(0, 0) = turn.Get(1, 1) = kSines[quarterTurns + 1];
    turn.Get(1, 0) = kSines[quarterTurns];
    turn.Get(0, 1) = -kSines[quarterTurns];
    return turn;
}

// OpenGL ES takes material colours for both faces together, hence GL_FRONT_AND_BACK.
void SetMaterialColor(GLenum name, Cached<ColorRGBAf>& cache, const ColorRGBAf& color) {
    if (cache.Change(color)) gl.Materialfv(GL_FRONT_AND_BACK, name, color.GetPtr());
}

template <class State>
const State* Intern(const State& state) {
    // There is one set for each State type. A std::set never moves its elements and nothing is
    // erased here, so the returned pointers stay valid, and equal descriptions yield equal
    // pointers. The setters' pointer comparisons depend on that.
    static std::set<State> states;
    return &*states.insert(state).first;
}

/// Writes the mean of each `side` x `side` block of an RGBA32 image as one pixel.
void AverageBlocks(const ImageView& image, int side, uint8_t* rgba) {
    constexpr int kChannels = 4;
    const int count = side * side;
    // Width and height must be multiples of `side`, or the last blocks would reach past the image.
    // The output is packed tightly, in the image's row order.
    for (int y = 0; y < image.GetHeight(); y += side) {
        for (int x = 0; x < image.GetWidth(); x += side) {
            int sums[kChannels] = {};
            for (int row = 0; row < side; ++row) {
                const uint8_t* bytes = image.GetPixel(x, y + row);
                for (int i = 0; i < side * kChannels; ++i) sums[i % kChannels] += bytes[i];
            }
            // Adding half the count rounds to the nearest value: with `side` 2, the bytes 1, 2, 2,
            // 2 sum to 7, and (7 + 2) / 4 gives 2 where plain division would give 1.
            for (const int sum : sums) *rgba++ = static_cast<uint8_t>((sum + count / 2) / count);
        }
    }
}

// Colours whose alpha plays no part are made opaque before they meet the cache, so a difference in
// alpha alone sends nothing to GL.
ColorRGBAf Opaque(ColorRGBAf color) {
    color.a = 1;
    return color;
}

}  // namespace

void InitializeGfxDevice(GLSurface& screen) {
    // Must come first: the device's constructor runs InvalidateState, which reads the numbers of
    // texture units and lights from the capabilities.
    gGraphicsCaps = GraphicsCaps::Probe();
    gGfxDevice = new GfxDevice(screen);
}

void ShutdownGfxDevice() {
    // The global is null already while the destructor runs.
    delete std::exchange(gGfxDevice, nullptr);
}

GfxDevice::GfxDevice(GLSurface& screen) : m_Screen(screen), m_DynamicVBO(std::make_unique<DynamicVBO>()) {
    PrintConsole("Creating OpenGLES1.x graphics device\n");
    gl.BindFramebuffer(GL_FRAMEBUFFER_OES, screen.GetFramebuffer());
    // Uploading goes before InvalidateState, so that whatever it leaves in the cache is forgotten
    // again.
    UploadFogCurves();
    InvalidateState();
}

GfxDevice::~GfxDevice() {
    DeleteTexture(m_FogCurves);
    DeleteFramebuffer();
}

void GfxDevice::InvalidateState() {
    m_Cache = {};
    // While a render texture is the target, the shared framebuffer is in use and has to stay.
    if (!m_ActiveColor) DeleteFramebuffer();

    // Counts down so that unit 0 is the last to be activated.
    for (int unit = gGraphicsCaps.textureUnitCount - 1; unit >= 0; --unit) {
        ActivateTextureUnit(unit);
        gl.Disable(GL_TEXTURE_2D);
    }
    // With the cache just emptied, the lights count as unknown, and so GL_LIGHT0 and its followers
    // really are switched off. The direct GL calls around this leave their cache entries unknown,
    // which makes the next setter send its value.
    DisableLights(0);
    gl.Disable(GL_LIGHTING);
    gl.LightModelf(GL_LIGHT_MODEL_TWO_SIDE, 0);
    gl.Hint(GL_FOG_HINT, GL_NICEST);
    DisableFog();
    SetWorldTransformFlags(NormalizationMode::kNone, false);
    m_VertexArrays.Reset();
    m_DynamicVBO->ReleaseMemory();
}

void GfxDevice::PresentFrame() {
    // Presenting may change the sharpness, so the old value is taken beforehand for the
    // comparison.
    const int sharpness = GetTargetSharpness();
    m_Screen.Present();
    FollowSharpness(sharpness);
}

void GfxDevice::SetViewMatrix(const Matrix4x4f& matrix) {
    m_Cache.view = matrix;
    m_Cache.world.SetIdentity();
}

// Every operation that selects another matrix mode goes back to the model-view one.
void GfxDevice::ApplyModelViewMatrix() {
    // The product is what gets compared: setting both matrices again to the same values costs a
    // multiplication but no GL call.
    const Matrix4x4f matrix = m_Cache.view * m_Cache.world;
    if (m_Cache.modelView.Change(matrix)) gl.LoadMatrixf(matrix.GetPtr());
}

void GfxDevice::SetProjectionMatrix(const Matrix4x4f& matrix) {
    // The cache keeps the matrix without the turn. GetPlacement can therefore hand it to
    // SetPlacement later without turning it twice. It is sent even if it is unchanged, because the
    // turn may differ from last time.
    m_Cache.projection = matrix;
    gl.MatrixMode(GL_PROJECTION);
    gl.LoadMatrixf((QuarterTurnMatrix(GetQuarterTurns(GetTargetOrientation())) * matrix).GetPtr());
    gl.MatrixMode(GL_MODELVIEW);
}

ScreenOrientation GfxDevice::GetTargetOrientation() const {
    return m_ActiveColor ? ScreenOrientation::kPortrait : m_ScreenOrientation;
}

void GfxDevice::SetWorldTransformFlags(NormalizationMode normalization, bool mirrored) {
    if (m_Cache.normalization.Change(normalization)) {
        // Rescaling is the cheaper way and is right for uniform scales only; other scales need
        // full normalization.
        SetEnabled(GL_NORMALIZE, normalization == NormalizationMode::kNormalize);
        SetEnabled(GL_RESCALE_NORMAL, normalization == NormalizationMode::kRescale);
    }
    // A mirroring matrix reverses the winding on the target, so the front face is reversed with
    // it.
    if (m_Cache.mirrored.Change(mirrored)) gl.FrontFace(mirrored ? GL_CCW : GL_CW);
}

void GfxDevice::SetViewport(const PixelRect& rect) {
    // Remembered unscaled, as is the scissor rectangle, so that FollowSharpness can scale it anew
    // for another sharpness.
    m_Cache.viewport = rect;
    const auto [x, y, width, height] = rect.Scaled(GetTargetSharpness());
    gl.Viewport(x, y, width, height);
}

void GfxDevice::SetScissorRect(const PixelRect& rect) {
    m_Cache.scissorRect = rect;
    const auto [x, y, width, height] = rect.Scaled(GetTargetSharpness());
    gl.Scissor(x, y, width, height);
}

void GfxDevice::FollowSharpness(int previous) {
    if (GetTargetSharpness() == previous) return;
    SetViewport(m_Cache.viewport);
    SetScissorRect(m_Cache.scissorRect);
}

void GfxDevice::SetScissorEnabled(bool enabled) {
    if (m_Cache.scissorEnabled.Change(enabled)) SetEnabled(GL_SCISSOR_TEST, enabled);
}

GfxDevice::Placement GfxDevice::GetPlacement() const {
    return {m_Cache.view,     m_Cache.world,       m_Cache.projection,
            m_Cache.viewport, m_Cache.scissorRect, m_Cache.scissorEnabled.Is(true)};
}

void GfxDevice::SetPlacement(const Placement& placement) {
    SetProjectionMatrix(placement.projection);
    // The view has to be set before the world matrix, which SetViewMatrix resets to the identity.
    SetViewMatrix(placement.view);
    SetWorldMatrix(placement.world);
    SetViewport(placement.viewport);
    SetScissorRect(placement.scissorRect);
    SetScissorEnabled(placement.isScissorEnabled);
}

void GfxDevice::Clear(uint32_t flags, const ColorRGBAf& color, float depth, int stencil) {
    GLbitfield buffers = 0;
    if ((flags & kClearColor) && TargetHasColor()) {
        // GL's clear obeys the colour mask, so the mask is opened. If that changes it, the
        // remembered blend state no longer describes GL; forgetting the pointer makes the next
        // SetBlendState restore the mask, even for the same state.
        if (!m_Cache.colorMask.Is(kColorWriteAll)) m_Cache.blendState = nullptr;
        SetColorMask(kColorWriteAll);
        gl.ClearColor(color.r, color.g, color.b, color.a);
        buffers |= GL_COLOR_BUFFER_BIT;
    }
    if (flags & kClearDepth) {
        // The same holds for the depth mask: without this, setting the previous depth state again
        // would return early and leave depth writes on.
        m_Cache.depthState = nullptr;
        SetDepthWrite(true);
        gl.ClearDepthf(depth);
        buffers |= GL_DEPTH_BUFFER_BIT;
    }
    if (flags & kClearStencil) {
        gl.ClearStencil(stencil);
        buffers |= GL_STENCIL_BUFFER_BIT;
    }
    gl.Clear(buffers);
}

bool GfxDevice::ReadPixels(const PixelRect& rect, uint8_t* rgba) {
    if (!rgba || !TargetHasColor()) return false;
    const int sharpness = GetTargetSharpness();
    if (sharpness == 1) {
        gl.ReadPixels(rect.x, rect.y, rect.width, rect.height, GL_RGBA, GL_UNSIGNED_BYTE, rgba);
    } else if (const auto [x, y, width, height] = rect.Scaled(sharpness); width > 0 && height > 0) {
        // A sharp target is read at full size into a temporary image, then each block of
        // `sharpness` x `sharpness` pixels becomes one pixel of `rgba`. With sharpness 2, four
        // pixels are averaged.
        const ImageBuffer sharp(width, height, TextureFormat::kRGBA32);
        gl.ReadPixels(x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, sharp.GetData());
        AverageBlocks(sharp, sharpness, rgba);
    }
    return true;
}

const GfxBlendState* GfxDevice::CreateBlendState(const GfxBlendState& state) {
    return Intern(state);
}

const GfxDepthState* GfxDevice::CreateDepthState(const GfxDepthState& state) {
    return Intern(state);
}

const GfxRasterState* GfxDevice::CreateRasterState(const GfxRasterState& state) {
    return Intern(state);
}

ImageBuffer GfxDevice::ReadPicture(const PixelRect& rect) {
    ImageBuffer picture(rect.width, rect.height, TextureFormat::kRGBA32);
    ReadPixels(rect, picture.GetData());
    // The pixels arrive in the surface's axes, and `rect` is measured in those too. The turn back
    // comes last and is left out for an upright target.
    if (const int turns = GetQuarterTurns(GetTargetOrientation())) return RotateClockwise(picture, turns);
    return picture;
}

void GfxDevice::SetBlendState(const GfxBlendState* state, float alphaReference) {
    // Pointers suffice here because equal states are one object. The reference is compared
    // separately, as it is not part of the state.
    if (state == m_Cache.blendState && alphaReference == m_Cache.alphaReference) return;
    m_Cache.blendState = state;
    m_Cache.alphaReference = alphaReference;
    if (!state) return;

    // A target without colour gets an empty mask, whatever the state asks for.
    SetColorMask(TargetHasColor() ? state->colorMask : 0);
    SetBlendFunction(*state);
    SetAlphaTest(state->alphaTest, alphaReference);
}

void GfxDevice::SetColorMask(uint32_t mask) {
    if (!m_Cache.colorMask.Change(mask)) return;
    gl.ColorMask((mask & kColorWriteRed) != 0, (mask & kColorWriteGreen) != 0, (mask & kColorWriteBlue) != 0,
                 (mask & kColorWriteAlpha) != 0);
}

void GfxDevice::SetBlendFunction(const GfxBlendState& state) {
    // An impossible pair is logged and then drawn without blending, as opaque. One and zero merely
    // replace the target's colour, so blending is turned off for that pair too.
    const char* problem = FindBlendProblem(state.source, state.destination);
    if (problem) LogError(problem);

    // OpenGL ES 1.1 blends alpha with the colour factors.
    const bool blends = !problem && (state.source != BlendFactor::kOne || state.destination != BlendFactor::kZero);
    // Factors are recorded only when they are sent. While blending is off, the cache goes on
    // holding the pair that GL has.
    if (blends && m_Cache.blendFactors.Change({state.source, state.destination})) {
        gl.BlendFunc(ToGL(state.source), ToGL(state.destination));
    }
    if (m_Cache.blending.Change(blends)) SetEnabled(GL_BLEND, blends);
}

void GfxDevice::SetAlphaTest(CompareFunction function, float reference) {
    // The cache sees the function after this replacement. Going from "greater than 0.5" to
    // "greater than 0.005" thus switches the test off, while 0.02 would keep it on.
    if (function == CompareFunction::kGreater && reference <= kNegligibleAlphaReference) {
        function = CompareFunction::kDisabled;
    }
    if (!m_Cache.alphaTest.Change({function, reference})) return;
    if (function != CompareFunction::kDisabled) gl.AlphaFunc(ToGL(function), reference);
    SetEnabled(GL_ALPHA_TEST, function != CompareFunction::kDisabled);
}

void GfxDevice::SetDepthState(const GfxDepthState* state) {
    // The exchange stores the new pointer in any case, null included, and compares the old one.
    // After a null, the next state passes this line and is compared field by field.
    if (std::exchange(m_Cache.depthState, state) == state || !state) return;

    if (m_Cache.depthTest.Change(state->test)) {
        if (state->test != CompareFunction::kDisabled) gl.DepthFunc(ToGL(state->test));
        SetEnabled(GL_DEPTH_TEST, state->test != CompareFunction::kDisabled);
    }
    // GL writes no depth while the depth test is disabled, even with the mask open.
    SetDepthWrite(state->write);
}

void GfxDevice::SetDepthWrite(bool write) {
    if (m_Cache.depthWrite.Change(write)) gl.DepthMask(write);
}

void GfxDevice::SetRasterState(const GfxRasterState* state) {
    if (std::exchange(m_Cache.rasterState, state) == state || !state) return;

    if (m_Cache.cull.Change(state->cull)) {
        if (state->cull != CullMode::kOff) gl.CullFace(state->cull == CullMode::kFront ? GL_FRONT : GL_BACK);
        SetEnabled(GL_CULL_FACE, state->cull != CullMode::kOff);
    }
    // Both biases share one cache entry since GL takes them in one call; either being non-zero
    // turns the offset on.
    if (m_Cache.polygonOffset.Change({state->slopeScaledDepthBias, state->depthBias})) {
        gl.PolygonOffset(state->slopeScaledDepthBias, static_cast<float>(state->depthBias));
        SetEnabled(GL_POLYGON_OFFSET_FILL, state->slopeScaledDepthBias != 0 || state->depthBias != 0);
    }
}

void GfxDevice::SetLighting(bool enabled, ColorMaterialMode colorMaterial) {
    if (m_Cache.lighting.Change(enabled)) SetEnabled(GL_LIGHTING, enabled);
    // Call this before SetMaterial: a change of mode forgets the ambient and diffuse colours, and
    // it is SetMaterial that sends them again.
    if (!m_Cache.colorMaterial.Change(colorMaterial)) return;

    if (colorMaterial == ColorMaterialMode::kEmission) {
        LogError("Unsupported color material mode (only AmbientAndDiffuse is supported by OpenGLES)!");
    }
    // OpenGL ES knows a single mode, in which vertex colours replace ambient and diffuse. Any mode
    // other than kOff, emission included, ends up as that one.
    SetEnabled(GL_COLOR_MATERIAL, colorMaterial != ColorMaterialMode::kOff);
    // While it is on, GL overwrites these two with the vertex colours.
    m_Cache.materialAmbient.Forget();
    m_Cache.materialDiffuse.Forget();
}

// Lighting takes its alpha from the diffuse colour alone.
void GfxDevice::SetMaterial(const GfxMaterialParams& material) {
    SetMaterialColor(GL_AMBIENT, m_Cache.materialAmbient, Opaque(material.ambient));
    SetMaterialColor(GL_DIFFUSE, m_Cache.materialDiffuse, material.diffuse);
    SetMaterialColor(GL_SPECULAR, m_Cache.materialSpecular, Opaque(material.specular));
    SetMaterialColor(GL_EMISSION, m_Cache.materialEmission, Opaque(material.emission));
    if (m_Cache.shininess.Change(material.shininess)) {
        // Maps 0 to 1 onto GL's range of 0 to 128: 0.5 becomes 64, and 1.5 is clamped to 128, as
        // GL rejects larger exponents.
        gl.Materialf(GL_FRONT_AND_BACK, GL_SHININESS, Clamp01(material.shininess) * kMaxShininess);
    }
}

void GfxDevice::SetColor(const ColorRGBAf& color) {
    if (m_Cache.color.Change(color)) gl.Color4f(color.r, color.g, color.b, color.a);
    // Done even if GL's colour is unchanged, because ImmediateColor may have been called on its
    // own since then.
    ImmediateColor(color);
}

void GfxDevice::SetAmbient(const ColorRGBAf& color) {
    if (m_Cache.ambient.Change(color)) gl.LightModelfv(GL_LIGHT_MODEL_AMBIENT, color.GetPtr());
}

void GfxDevice::SetLight(int index, const GfxLight& light) {
    constexpr float kNoCutoff = 180;
    const GLenum name = GL_LIGHT0 + index;
    LightCache& cache = m_Cache.lights[index];
    if (cache.enabled.Change(true)) gl.Enable(name);

    // GL transforms a light's position and direction by the matrix that is loaded at the time of
    // the call. It must be up to date here, and both are sent every time because the matrix may
    // have changed even if the light has not.
    ApplyModelViewMatrix();
    // GL wants the direction towards a directional light.
    const Vector4f& p = light.position;
    // A light that shines straight down, (0, -1, 0, 0), is sent as (0, 1, 0, 0).
    gl.Lightfv(name, GL_POSITION, (p.w != 0 ? p : Vector4f{-p.x, -p.y, -p.z, 0}).GetPtr());
    if (light.spotAngle) gl.Lightfv(name, GL_SPOT_DIRECTION, light.spotDirection.GetPtr());

    if (cache.color.Change(light.color)) {
        gl.Lightfv(name, GL_DIFFUSE, light.color.GetPtr());
        gl.Lightfv(name, GL_SPECULAR, light.color.GetPtr());
        // Lights add no ambient part of their own; the scene's comes from SetAmbient.
        gl.Lightfv(name, GL_AMBIENT, kNoLight.GetPtr());
    }
    if (cache.quadraticAttenuation.Change(light.quadraticAttenuation)) {
        // Brightness falls as 1 / (1 + q * d * d): with q = 0.25 it is halved at a distance of 2.
        gl.Lightf(name, GL_CONSTANT_ATTENUATION, 1);
        gl.Lightf(name, GL_QUADRATIC_ATTENUATION, light.quadraticAttenuation);
    }
    if (cache.spotAngle.Change(light.spotAngle)) {
        // GL counts the cutoff from the axis to the rim, so a cone of 60 degrees gives 30, with an
        // exponent of 18 - 6 = 12. The value 180 is GL's special case for light in all directions.
        gl.Lightf(name, GL_SPOT_CUTOFF, light.spotAngle ? *light.spotAngle / 2 : kNoCutoff);
        // A narrow cone falls off faster towards its rim.
        if (light.spotAngle) gl.Lightf(name, GL_SPOT_EXPONENT, 18 - 0.1f * *light.spotAngle);
    }
}

void GfxDevice::DisableLights(int firstIndex) {
    // Starts at the number of lights in use, so a caller sets lights 0 to n - 1 and passes n.
    // Lights known to be off cost no GL call.
    for (int index = firstIndex; index < std::min(gGraphicsCaps.maxLights, kMaxVertexLights); ++index) {
        if (m_Cache.lights[index].enabled.Change(false)) gl.Disable(GL_LIGHT0 + index);
    }
}

}  // namespace vexil
