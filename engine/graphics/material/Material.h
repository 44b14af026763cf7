#pragma once

#include "engine/graphics/material/VexilPropertySheet.h"
#include "engine/graphics/shader/Shader.h"

namespace vexil {

class MaterialPropertyBlock;

/// A shader with values for its properties.
///
/// It keeps the values twice: as saved, and in a run-time sheet that is built on first use from the shader's defaults
/// with the saved values laid over them. The setters write to both, but add no name to the saved ones, so a value of
/// an undeclared name lasts only until the sheet is released.
class Material final : public NamedObject {
    VEXIL_CLASS(Material, NamedObject)
    VEXIL_DECLARE_TRANSFER()

public:
    static void CleanupClass();
    void Reset() override;
    void AwakeAfterLoad(AwakeMode) override { ReleaseProperties(); }

    /// A new material named after `shader`, with its defaults.
    static Material& CreateMaterial(Shader& shader, uint32_t hideFlags = kHideFlagsNone);
    /// The hidden material of renderer slots that have none.
    static Material& GetInternalDefault();
    static Material& OrDefault(Material* material) { return material ? *material : GetInternalDefault(); }
    /// `material` if it is already the private copy of `owner`, else a new such copy, which lasts until unused assets
    /// are unloaded, as at each change of level. Null is copied from the built-in diffuse material.
    static Material& GetInstantiatedMaterial(Material* material, const Object* owner);
    /// The material that copies of `owner` begin with: this material, or if it is the private copy of `owner`, one with
    /// its present values, which all copies made before the next change share.
    Material& GetForCopiesOf(const Object& owner);

    /// The default shader when it has none.
    Shader& GetShader();
    /// Keeps the saved values and adds the defaults of the new shader.
    void SetShader(Shader* shader);

    int GetRenderQueue();
    /// Absent: the shader's queue.
    void SetRenderQueue(std::optional<int> queue) {
        m_CustomRenderQueue = queue;
        m_ForCopies = nullptr;
    }

    /// Of the shader's first sub-shader.
    int GetPassCount();
    /// Both set the device up, and give the bindings to draw with; null if the pass draws nothing. The values of a
    /// `block` count for this time only.
    const ChannelAssigns* SetPass(int pass) { return SetPassWithShader(pass, GetShader(), 0); }
    const ChannelAssigns* SetPassWithShader(int pass, Shader& shader, int subShaderIndex,
                                            const MaterialPropertyBlock* block = nullptr);

    bool HasProperty(FastPropertyName name) { return GetProperties().HasProperty(name); }
    /// All zeros for an unknown name.
    ColorRGBAf GetColor(FastPropertyName name);
    void SetColor(FastPropertyName name, const ColorRGBAf& color);
    /// `index` runs from 0 for red to 3 for alpha.
    void SetColorComponent(FastPropertyName name, int index, float value);
    void SetFloat(FastPropertyName name, float value);
    /// From the saved values.
    Texture* GetTexture(FastPropertyName name) const;
    void SetTexture(FastPropertyName name, Texture* texture);
    /// Sets one number of a texture's scale, offset or rotation.
    void SetTexturePlacementComponent(FastPropertyName name, ShaderLang::TexturePlacement::Component component,
                                      float value);

    /// The run-time sheet. Values written straight into it are not saved.
    ShaderLang::PropertySheet& GetProperties();
    /// Drops the run-time sheet.
    void ReleaseProperties();

private:
    void BuildProperties();
    /// For the setters.
    ShaderLang::PropertySheet& ChangeProperties();
    void AttachToShader(Shader& shader);

    PPtr<Shader> m_Shader;
    VexilPropertySheet m_SavedProperties;
    std::optional<int> m_CustomRenderQueue;
    InstanceID m_Owner = 0;      ///< The renderer whose private copy this is; 0 for a shared material.
    PPtr<Material> m_ForCopies;  ///< Has the same values, until they change.

    // Present together, or not at all. The shader releases them when it changes.
    std::unique_ptr<ShaderLang::PropertySheet> m_Properties;
    Shader* m_AttachedShader = nullptr;
    ListNode<Material> m_ShaderUserLink{this};
};

/// A material of the built-in resources, such as "Default-Diffuse.mat"; null if there is none.
Material* GetBuiltinMaterial(std::string_view fileName);
/// The one hidden material for a shader of the built-in resources, such as "Internal-Halo.shader"; null if there is no
/// such shader.
Material* GetBuiltinShaderMaterial(std::string_view shaderFileName);

}  // namespace vexil
