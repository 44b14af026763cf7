#pragma once

#include "base/containers/List.h"
#include "engine/graphics/shader/IntShader.h"
#include "engine/object/TextAsset.h"

namespace vexil {

class Material;

/// A text in the shader language, and its compiled form. A shader that does not compile, or cannot run on this
/// device, draws magenta.
class Shader final : public TextAsset {
    VEXIL_CLASS(Shader, TextAsset)
    VEXIL_DECLARE_TRANSFER()

public:
    /// The text of the default shader, which is also what stands in for a broken one.
    static constexpr std::string_view kDefaultText =
        "Shader \"Default\" {\tSubShader { Tags { \"ForceSupported\" = \"True\" } Pass{ Cull Off "
        "SetTexture[_Dummy] { constantColor (1,0,1,1) combine constant }}}\t \n}";

    ~Shader() override;

    static void CleanupClass();
    /// The hidden shader of materials that have none.
    static Shader& GetDefault();

    void AwakeAfterLoad(AwakeMode mode) override;
    using TextAsset::SetScriptText;
    /// Stores and compiles the text, and tells whether the shader is supported.
    bool SetScriptText(std::string_view text) override;

    /// The name that the text declares.
    const std::string& GetName() const override { return m_ShaderName; }
    std::string GetScriptClassName() const override { return m_ShaderName; }

    /// Compiles first if the text has been read but the shader is not awake yet, as another shader may need it.
    const ShaderLang::IntShader& GetParsedShader();
    bool IsSupported() const { return m_Parsed != nullptr; }

    /// Sets the device up for one pass. Gives the bindings to draw with; null if there is no such pass or it draws
    /// nothing.
    const ChannelAssigns* ApplyPass(int subShaderIndex, int passIndex, const ShaderLang::PropertySheet* sheet);
    /// The first sub-shader that gives a tag that value.
    std::optional<int> GetSubShaderWithTagValue(ShaderTagID key, ShaderTagID value);
    /// The first pass of that light mode in any sub-shader, such as the shadow caster; or null.
    const ShaderLang::Pass* FindPass(ShaderLang::LightMode mode);

    /// The material's properties are released whenever the shader changes or goes.
    void AddMaterialUser(ListNode<Material>& material) { m_Users.push_back(material); }

private:
    void Parse();
    void ReleaseUsers();

    std::unique_ptr<ShaderLang::IntShader> m_Parsed;  ///< Null: runs as the error shader.
    std::string m_ShaderName;
    bool m_NeedsParsing = false;
    List<Material> m_Users;
};

}  // namespace vexil
