/*
 * Implements a texture slot: what is bound, how its coordinates are transformed, and its link to
 * the assigned texture. AssignTexture and SetTextureRaw decide the binding, SetPlacement and
 * SetComponent rebuild the matrix, and ApplyToUnit sends the result to the device. The link puts
 * the slot in the texture's list of users, so it must change together with the binding.
 * GetTextureProperty uses Matches to choose among slots.
 */
#include "engine/graphics/shader/properties/TexEnv.h"

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "engine/graphics/texture/BuiltinTextures.h"
#include "engine/graphics/texture/Texture.h"

namespace vexil::ShaderLang {
namespace {

const char* GetDimensionName(TextureDimension dimension) {
    static constexpr std::array kNames = {"NONE", "1D", "2D", "3D", "cubemap", "any"};
    const auto index = static_cast<size_t>(dimension);
    // A value outside the table reads as "NONE" instead of running past its end.
    return kNames[index < kNames.size() ? index : 0];
}

void ReportDimensionMismatch(TextureDimension assigned, TextureDimension declared, FastPropertyName property) {
    const std::string name = property.IsValid() ? " '" + std::string(GetPropertyNameString(property)) + "'" : "";
    LogError(Format("Error assigning %s texture to %s texture property%s: Dimensions must match",
                    GetDimensionName(assigned), GetDimensionName(declared), name.c_str()));
}

/// Rounding noise should not cost a texture matrix.
Vector2f Snap(Vector2f value, float neutral) {
    // Both components must be close to neutral: a scale of (1.0000001, 1) becomes (1, 1), but
    // (1.0000001, 2) is left as it is.
    const bool isNeutral = CompareApproximately(value.x, neutral) && CompareApproximately(value.y, neutral);
    return isNeutral ? Vector2f{neutral, neutral} : value;
}

}  // namespace

float& TexturePlacement::operator[](Component component) {
    // The component is the index, so this order must follow TexturePlacement::Component.
    const std::array numbers = {&scale.x, &scale.y, &offset.x, &offset.y, &centre.x, &centre.y, &rotation};
    return *numbers[component];
}

Matrix4x4f TexturePlacement::ToMatrix() const {
    const float sine = std::sin(Deg2Rad(rotation));
    const float cosine = std::cos(Deg2Rad(rotation));
    Matrix4x4f matrix;
    matrix.Get(0, 0) = scale.x * cosine;
    matrix.Get(1, 0) = -scale.x * sine;
    matrix.Get(0, 1) = scale.y * sine;
    matrix.Get(1, 1) = scale.y * cosine;
    const Vector3f pivot = {centre.x, centre.y, 0};
    // Makes scale and rotation work about the centre, with the offset added afterwards. With a
    // rotation of 180 degrees, scale 1, centre (0.5, 0.5) and no offset, the pivot turns to (-0.5,
    // -0.5), so the translation is (1, 1) and the centre stays in place.
    return matrix.SetPosition(pivot + Vector3f{offset.x, offset.y, 0} - matrix.MultiplyVector3(pivot));
}

TexEnv::TexEnv(const TextureDeclaration& declaration) {
    m_State.declaredDimension = m_State.dimension = declaration.dimension;
    m_State.defaultTexture = declaration.defaultTexture;
    m_State.matrix.property = declaration.matrix;
    m_State.texGen = declaration.texGen;
}

TexEnv::TexEnv(const TexEnv& other) : m_State(other.m_State) {
    // A list node cannot be shared, so the copy enters its own node in the same texture's list.
    if (other.m_UserLink.IsInList()) other.m_UserLink.InsertBefore(m_UserLink);
}

void TexEnv::AssignTexture(Texture* texture, FastPropertyName property) {
    if (!texture) {
        // An emptied slot shows its default texture, but with the dimension kNone and no link to a
        // texture.
        const TexEnv* standIn = FindGlobalTexEnv(m_State.defaultTexture);
        SetTextureRaw(standIn ? standIn->GetBoundTexture() : 0);
        m_State.dimension = TextureDimension::kNone;
        return;
    }
    // Must come first: it resets the mip bias and removes the link, both of which are set again
    // below.
    SetTextureRaw(texture->GetMainTextureID());
    m_State.dimension = texture->GetDimension();
    m_State.mipBias = texture->GetSettings().m_MipBias;
    texture->AddUser(m_UserLink);

    // A mismatch is only logged and the texture stays assigned. Matches then fails for the
    // declared dimension, so GetTextureProperty looks further.
    if (m_State.declaredDimension != TextureDimension::kAny && m_State.declaredDimension != m_State.dimension) {
        ReportDimensionMismatch(m_State.dimension, m_State.declaredDimension, property);
    }
}

void TexEnv::SetTextureRaw(TextureID texture, Vector2f uvScale) {
    m_State.boundTexture = texture;
    m_State.uvScale = uvScale;
    m_State.mipBias = 0;
    // A bare ID names no Texture object, so the link to the previous one has to go.
    m_UserLink.RemoveFromList();
}

void TexEnv::SetPlacement(const TexturePlacement& placement) {
    m_State.placement = {Snap(placement.scale, 1), Snap(placement.offset, 0), placement.centre, placement.rotation};
    m_State.matrix.value = m_State.placement.ToMatrix();
}

void TexEnv::SetComponent(TexturePlacement::Component component, float value) {
    // Unlike SetPlacement, this does not snap, so a value close to neutral is kept exactly.
    m_State.placement[component] = value;
    m_State.matrix.value = m_State.placement.ToMatrix();
}

bool TexEnv::Matches(TextureDimension dimension) const {
    // The bound texture is checked first, so even kAny does not match an empty slot.
    return m_State.boundTexture != 0 && (dimension == TextureDimension::kAny || dimension == m_State.dimension);
}

void TexEnv::ApplyToUnit(int unit, const PropertySheet* sheet, FastPropertyName matrixProperty) const {
    Matrix4x4f matrix = matrixProperty.IsValid() ? GetMatrixProperty(sheet, matrixProperty) : m_State.matrix.Get(sheet);
    if (m_State.uvScale != Vector2f{1, 1}) {
        // Multiplied from the left, so it acts after the placement: with a uvScale of (0.5, 1), a
        // placed coordinate of (1, 1) samples at (0.5, 1).
        matrix = Matrix4x4f().SetScale({m_State.uvScale.x, m_State.uvScale.y, 1}) * matrix;
    }
    GfxDevice& device = GetGfxDevice();
    // With nothing bound, the unit gets a default texture of the declared dimension.
    device.SetTexture(
        unit, m_State.boundTexture != 0 ? m_State.boundTexture : GetDefaultTextureID(m_State.declaredDimension));
    device.SetTextureTransform(unit, m_State.texGen, matrix);
    device.SetTextureBias(unit, m_State.mipBias);
}

}  // namespace vexil::ShaderLang
