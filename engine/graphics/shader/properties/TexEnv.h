#pragma once

#include "base/containers/List.h"
#include "base/math/Vector2.h"
#include "engine/graphics/device/GfxTypes.h"
#include "engine/graphics/shader/properties/ValueRefs.h"

namespace vexil {
class Texture;
}

namespace vexil::ShaderLang {

/// How a texture lies on a surface: coordinates are scaled and turned about the centre, then moved by the offset.
struct TexturePlacement {
    /// The numbers that an animation curve can drive.
    enum Component { kScaleX, kScaleY, kOffsetX, kOffsetY, kCentreX, kCentreY, kRotation };

    float& operator[](Component component);
    Matrix4x4f ToMatrix() const;

    Vector2f scale = {1, 1};
    Vector2f offset{};
    Vector2f centre{};
    float rotation = 0;  ///< Degrees.
};

/// What a shader declares about a texture property.
struct TextureDeclaration {
    TextureDimension dimension = TextureDimension::kAny;
    FastPropertyName defaultTexture{};  ///< A built-in or global texture that stands in while none is assigned.
    FastPropertyName matrix{};          ///< A matrix property that takes the place of the placement.
    TexGenMode texGen = TexGenMode::kNone;
};

/// A texture slot: the value of a texture property, with everything needed to set up a texture unit.
class TexEnv {
public:
    TexEnv() = default;
    explicit TexEnv(const TextureDeclaration& declaration);
    TexEnv(const TexEnv& other);

    /// Null falls back to the default texture. A texture of another dimension than the declared one is assigned all
    /// the same, but reported; `property` names the slot in that report.
    void AssignTexture(Texture* texture, FastPropertyName property = {});
    /// Binds a device texture that has no object, or of which only the part up to `uvScale` holds the picture.
    void SetTextureRaw(TextureID texture, Vector2f uvScale = {1, 1});
    void SetMipBias(float bias) { m_State.mipBias = bias; }

    const TexturePlacement& GetPlacement() const { return m_State.placement; }
    void SetPlacement(const TexturePlacement& placement);
    void SetComponent(TexturePlacement::Component component, float value);
    /// Takes the place of the placement until that is set again.
    void SetMatrix(const Matrix4x4f& matrix) { m_State.matrix = {matrix}; }
    void SetTexGen(TexGenMode mode) { m_State.texGen = mode; }

    /// 0 while the slot holds neither a texture nor its default.
    TextureID GetBoundTexture() const { return m_State.boundTexture; }
    TextureDimension GetDimension() const { return m_State.dimension; }
    TexGenMode GetTexGen() const { return m_State.texGen; }
    FastPropertyName GetDefaultTexture() const { return m_State.defaultTexture; }
    /// Whether it holds a texture that a stage asking for `dimension` can sample.
    bool Matches(TextureDimension dimension) const;

    /// Sets up a texture unit. A valid `matrixProperty` overrides the slot's own matrix.
    void ApplyToUnit(int unit, const PropertySheet* sheet, FastPropertyName matrixProperty) const;

private:
    struct State {
        TextureDimension declaredDimension = TextureDimension::kAny;
        TextureDimension dimension = TextureDimension::kNone;  ///< Of the assigned texture.
        FastPropertyName defaultTexture;
        TextureID boundTexture = 0;
        Vector2f uvScale = {1, 1};
        float mipBias = 0;
        TexturePlacement placement;
        MatrixRef matrix;
        TexGenMode texGen = TexGenMode::kNone;
    };

    State m_State;
    mutable ListNode<TexEnv> m_UserLink{this};  ///< In the assigned texture's list of users.
};

}  // namespace vexil::ShaderLang
