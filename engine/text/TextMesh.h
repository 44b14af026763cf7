#pragma once

#include "engine/scene/Component.h"
#include "engine/text/TextGenerationParams.h"

namespace vexil {

struct TextMeshSettings {
    std::string text;  ///< UTF-8.
    PPtr<Font> font;   ///< Null: the default font.
    FontOverride fontOverride;
    TextAnchor anchor = TextAnchor::kUpperLeft;
    TextAlignment alignment = TextAlignment::kLeft;
    float offsetZ = 0;
    float characterSize = 1;
    float lineSpacing = 1;
    float tabSize = 4;  ///< In tab units of the font.
};

/// Text in the scene: keeps a hidden mesh of it for the mesh renderer beside it to draw.
class TextMesh final : public Component {
    VEXIL_CLASS(TextMesh, Component)
    VEXIL_DECLARE_TRANSFER()

public:
    ~TextMesh() override;
    /// Restores the layout. The text and the font stay.
    void Reset() override;
    void AwakeAfterLoad(AwakeMode mode) override;

    static void RebuildAllTextMeshes();

    /// Changes show after `ApplyToMesh`.
    TextMeshSettings& GetSettings() { return m_Settings; }
    void ApplyToMesh();
    Mesh& GetMesh();
    Font* GetFont() const;

private:
    TextMeshSettings m_Settings;
    PPtr<Mesh> m_Mesh;  ///< Owned; made on first use.
};

}  // namespace vexil
