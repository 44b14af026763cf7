/*
 * Drives the fixed-function texture units: which texture each has, how it is filtered, how its
 * colour is combined and how its coordinates are made. Setters compare with m_Cache.units and
 * select a unit in GL only when there is something to send. Texture transforms are the exception:
 * SetTextureTransform just stores them, and ApplyTextureMatrices later multiplies them with the
 * view and world matrices and loads them. It must therefore run after those matrices, the textures
 * and the transforms are set, and before the draw.
 */
#include <algorithm>
#include <array>

#include "base/Log.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "platform/GL.h"

namespace vexil {
namespace {

/// The names of the texture-environment parameters of the colour or of the alpha combiner.
struct CombinerParameters {
    GLenum operation;
    GLenum firstSource;   ///< The other two sources follow it.
    GLenum firstOperand;  ///< Likewise.
    GLenum scale;
    // Or-ed into each operand. GL's alpha combiner accepts only alpha operands, so its table
    // forces kCombineAlpha; the colour table forces nothing.
    uint32_t forcedModifiers;
};

constexpr CombinerParameters kColorCombiner = {GL_COMBINE_RGB, GL_SRC0_RGB, GL_OPERAND0_RGB, GL_RGB_SCALE, 0};
constexpr CombinerParameters kAlphaCombiner = {GL_COMBINE_ALPHA, GL_SRC0_ALPHA, GL_OPERAND0_ALPHA, GL_ALPHA_SCALE,
                                               kCombineAlpha};

GLint ToGL(CombinerOperation operation, bool isAlpha) {
    switch (operation) {
        case CombinerOperation::kReplace: return GL_REPLACE;
        case CombinerOperation::kAdd: return GL_ADD;
        case CombinerOperation::kAddSigned: return GL_ADD_SIGNED;
        case CombinerOperation::kSubtract: return GL_SUBTRACT;
        case CombinerOperation::kLerp: return GL_INTERPOLATE;
        // The alpha combiner has no dot product; over a single channel it would be a plain product.
        case CombinerOperation::kDot3: return isAlpha ? GL_MODULATE : GL_DOT3_RGB;
        case CombinerOperation::kDot3RGBA: return isAlpha ? GL_MODULATE : GL_DOT3_RGBA;
        default: return GL_MODULATE;
    }
}

// The bits under kCombineSourceMask pick the source, and the quotient by kCombineAlpha picks the
// modifier. A plain operand gives 0, its colour; adding kCombineAlpha gives 1, its alpha. The
// order of both tables must match the operand constants.
void SetCombinerArgument(const CombinerParameters& combiner, int argument, uint32_t operand) {
    static constexpr GLint kSources[] = {GL_PREVIOUS, GL_TEXTURE, GL_CONSTANT, GL_PRIMARY_COLOR};
    static constexpr GLint kModifiers[] = {GL_SRC_COLOR, GL_SRC_ALPHA, GL_ONE_MINUS_SRC_COLOR, GL_ONE_MINUS_SRC_ALPHA};
    operand |= combiner.forcedModifiers;
    gl.TexEnvi(GL_TEXTURE_ENV, combiner.firstSource + argument, kSources[operand & kCombineSourceMask]);
    gl.TexEnvi(GL_TEXTURE_ENV, combiner.firstOperand + argument, kModifiers[operand / kCombineAlpha]);
}

void SendCombiner(const CombinerParameters& combiner, CombinerWord word) {
    // The alpha combiner is recognised by address, so pass kColorCombiner or kAlphaCombiner
    // themselves and not a copy.
    gl.TexEnvi(GL_TEXTURE_ENV, combiner.operation, ToGL(word.GetOperation(), &combiner == &kAlphaCombiner));
    SetCombinerArgument(combiner, 0, word.GetFirstOperand());
    // GL expects the weight of GL_INTERPOLATE as argument 2, so the last operand of the word goes
    // in as argument 1 and the middle one follows below.
    SetCombinerArgument(combiner, 1, word.GetLastOperand());
    // The weight of an interpolation is always an alpha.
    if (word.HasMiddleOperand()) SetCombinerArgument(combiner, 2, word.GetMiddleOperand() | kCombineAlpha);
    gl.TexEnvf(GL_TEXTURE_ENV, combiner.scale, static_cast<float>(word.GetScale()));
}

GLint ToGL(TextureWrapMode wrap) {
    if (wrap == TextureWrapMode::kRepeat) return GL_REPEAT;
    if (wrap != TextureWrapMode::kClamp) LogError("Wrap mode not supported by OpenGLES!");
    return GL_CLAMP_TO_EDGE;
}

// A filter that names mipmaps makes a texture without them incomplete, and GL then draws as if the
// unit had no texture. Hence the separate answers when `hasMipMaps` is false.
GLint GetMinificationFilter(FilterMode filter, bool hasMipMaps) {
    if (filter == FilterMode::kPoint) return hasMipMaps ? GL_NEAREST_MIPMAP_NEAREST : GL_NEAREST;
    if (!hasMipMaps) return GL_LINEAR;
    return filter == FilterMode::kTrilinear ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR_MIPMAP_NEAREST;
}

/// Takes object-space normals to eye space, and their x and y from -1..1 to 0..1.
Matrix4x4f SphereMapMatrix(Matrix4x4f modelView) {
    // Normals are directions, so the translation must not move them.
    modelView.SetPosition(Vector3f::kZero);
    // Divides out the model's scale, measured on the x axis and so taken to be uniform. At scale 2
    // the factor is 0.25: a unit normal comes out 2 long, shrinks to 0.5 and lands in 0..1 once
    // 0.5 is added.
    const float scale = 0.5f / Magnitude(modelView.GetAxisX());
    return Matrix4x4f().SetScale({scale, scale, 0}).SetPosition({0.5f, 0.5f, 0}) * modelView;
}

void SetBit(uint32_t& mask, int bit, bool value) {
    mask = (mask & ~(1u << bit)) | (uint32_t{value} << bit);
}

}  // namespace

TextureID GfxDevice::CreateTextureID() {
    return ReserveTextureName();
}

bool GfxDevice::IsTextureName(TextureID texture) const {
    return gl.IsTexture(texture);
}

// GL unbinds a deleted texture and may hand out its name again. Units that remembered it must
// forget it, or SetTexture would take the new texture for one already bound.
void GfxDevice::DeleteTexture(TextureID texture) {
    gl.DeleteTextures(1, &texture);
    for (TextureUnitCache& unit : m_Cache.units) {
        if (unit.texture.Is(texture)) unit.texture.Forget();
    }
}

void GfxDevice::SetTextureParams(TextureID texture, FilterMode filter, TextureWrapMode wrap, int anisotropy,
                                 bool hasMipMaps) {
    BindTextureForEditing(texture);
    if (gGraphicsCaps.hasAnisotropicFiltering) {
        gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_ANISOTROPY_EXT,
                         std::min(anisotropy, gGraphicsCaps.maxAnisotropy));
    }
    // Converted once for both axes, so an unsupported mode logs a single error before it falls
    // back to clamping.
    const GLint glWrap = ToGL(wrap);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, glWrap);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, glWrap);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter == FilterMode::kPoint ? GL_NEAREST : GL_LINEAR);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GetMinificationFilter(filter, hasMipMaps));
}

// Leaves the texture bound to an enabled unit 0, so a draw has to set its own texture there
// afterwards. The unit is activated explicitly because SetTexture returns early, without selecting
// it, when the texture is already bound.
void GfxDevice::BindTextureForEditing(TextureID texture) {
    ActivateTextureUnit(0);
    SetTexture(0, texture);
}

void GfxDevice::ActivateTextureUnit(int unit) {
    if (m_Cache.activeUnit.Change(unit)) gl.ActiveTexture(GL_TEXTURE0 + unit);
}

void GfxDevice::SetTexture(int unit, TextureID texture) {
    TextureUnitCache& cache = m_Cache.units[unit];
    // Change comes first so that the cache takes the new name in either case. A unit that was
    // disabled goes on even with the same texture, since it still has to be enabled.
    if (!cache.texture.Change(texture) && cache.enabled) {
        ++m_Stats.redundantTextureBinds;
        return;
    }
    ActivateTextureUnit(unit);
    if (!std::exchange(cache.enabled, true)) gl.Enable(GL_TEXTURE_2D);
    gl.BindTexture(GL_TEXTURE_2D, texture);
    ++m_Stats.textureBinds;
    UpdateTexGenUnits(unit);
}

// Turns off this unit and those after it, so a draw with two textures passes 2. The texture names
// stay in the cache, and units already off cost no GL call.
void GfxDevice::DisableTextureUnits(int firstUnit) {
    for (int unit = firstUnit; unit < gGraphicsCaps.textureUnitCount; ++unit) {
        if (!std::exchange(m_Cache.units[unit].enabled, false)) continue;
        ActivateTextureUnit(unit);
        gl.Disable(GL_TEXTURE_2D);
        ++m_Stats.textureBinds;
        UpdateTexGenUnits(unit);
    }
}

void GfxDevice::SetTextureBias(int unit, float bias) {
    if (!m_Cache.units[unit].mipBias.Change(bias) || !gGraphicsCaps.hasMipBias) return;
    ActivateTextureUnit(unit);
    gl.TexEnvf(GL_TEXTURE_FILTER_CONTROL_EXT, GL_TEXTURE_LOD_BIAS_EXT, bias);
}

void GfxDevice::SetTextureConstantColor(int unit, const ColorRGBAf& color) {
    if (!m_Cache.units[unit].constantColor.Change(color)) return;
    ActivateTextureUnit(unit);
    gl.TexEnvfv(GL_TEXTURE_ENV, GL_TEXTURE_ENV_COLOR, color.GetPtr());
}

void GfxDevice::SetTextureCombiners(int unit, CombinerWord color, CombinerWord alpha) {
    TextureUnitCache& cache = m_Cache.units[unit];
    if (cache.colorCombiner.Change(color)) {
        ActivateTextureUnit(unit);
        // Sent only along with a changed colour word; an alpha word sent alone relies on an
        // earlier call having chosen this mode.
        gl.TexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_COMBINE);
        SendCombiner(kColorCombiner, color);
    }
    // A dot product that replaces alpha leaves nothing of the alpha combiner but its scale.
    const CombinerWord sentAlpha = color.GetOperation() == CombinerOperation::kDot3RGBA ? color : alpha;
    if (cache.alphaCombiner.Change(sentAlpha)) {
        ActivateTextureUnit(unit);
        SendCombiner(kAlphaCombiner, sentAlpha);
    }
}

void GfxDevice::SetTextureTransform(int unit, TexGenMode texGen, const Matrix4x4f& matrix) {
    TextureUnitCache& cache = m_Cache.units[unit];
    cache.texGen = texGen;
    cache.matrix = matrix;
    UpdateTexGenUnits(unit);
}

// Records which units take positions and which take normals as their texture coordinates. Must
// follow every change of `enabled` or `texGen`, because a disabled unit counts as generating
// nothing.
void GfxDevice::UpdateTexGenUnits(int unit) {
    const TextureUnitCache& cache = m_Cache.units[unit];
    const TexGenMode texGen = cache.enabled ? cache.texGen : TexGenMode::kNone;
    SetBit(m_Cache.positionTexGenUnits, unit, texGen == TexGenMode::kObjectLinear || texGen == TexGenMode::kEyeLinear);
    SetBit(m_Cache.normalTexGenUnits, unit, texGen == TexGenMode::kSphereMap);
}

// Generated coordinates start out in object space, so the texture matrix does the generating: it
// goes to eye space first and applies the unit's own matrix last. Object-linear coordinates need
// no more than the unit's matrix.
Matrix4x4f GfxDevice::ComputeTextureMatrix(const TextureUnitCache& unit) const {
    switch (unit.texGen) {
        case TexGenMode::kSphereMap: return unit.matrix * SphereMapMatrix(m_Cache.view * m_Cache.world);
        case TexGenMode::kEyeLinear: return unit.matrix * (m_Cache.view * m_Cache.world);
        case TexGenMode::kCubeReflect:
        case TexGenMode::kCubeNormal:
            LogError("TexGen cube modes are not supported by OpenGLES!");
            return Matrix4x4f::kIdentity;
        default: return unit.matrix;
    }
}

void GfxDevice::ApplyTextureMatrices() {
    bool haveChanged = false;
    std::array<Matrix4x4f, kMaxTextureUnits> matrices;
    for (int unit = 0; unit < gGraphicsCaps.textureUnitCount; ++unit) {
        TextureUnitCache& cache = m_Cache.units[unit];
        if (!cache.enabled) continue;
        matrices[unit] = ComputeTextureMatrix(cache);
        // The |= does not short-circuit, so the cached matrix of each enabled unit is brought up
        // to date even after a change was found.
        haveChanged |= cache.loadedMatrix.Change(matrices[unit]);
    }
    if (!haveChanged) return;

    // Mesa forgets the matrices that stay as they are while another one changes.
    gl.MatrixMode(GL_TEXTURE);
    for (int unit = 0; unit < gGraphicsCaps.textureUnitCount; ++unit) {
        if (!m_Cache.units[unit].enabled) continue;
        ActivateTextureUnit(unit);
        gl.LoadMatrixf(matrices[unit].GetPtr());
    }
    // The early return above never leaves modelview mode, so the mode is the same on both ways
    // out.
    gl.MatrixMode(GL_MODELVIEW);
}

}  // namespace vexil
