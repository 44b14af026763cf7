/*
 * Turns the settings of a text component into a hidden mesh. Loading an active component, or a
 * call after the settings have changed, leads to `ApplyToMesh`, which converts the text, lays it
 * out with the font and refills the one mesh that the component owns. The mesh itself is not
 * stored, only the settings are.
 */
#include "engine/text/TextMesh.h"

#include "base/text/Unicode.h"
#include "engine/mesh/Mesh.h"
#include "engine/object/DefineTransfer.h"
#include "engine/render/renderers/MeshRenderer.h"

namespace vexil {

// The binary passes go through the fields in this order, so moving one changes how stored data is
// read.
template <class TransferFunction>
void TextMesh::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(3);
    transfer.Transfer(m_Settings.text, "m_Text");
    transfer.Transfer(m_Settings.offsetZ, "m_OffsetZ");
    transfer.Transfer(m_Settings.characterSize, "m_CharacterSize");
    transfer.Transfer(m_Settings.lineSpacing, "m_LineSpacing");
    transfer.Transfer(m_Settings.anchor, "m_Anchor");
    transfer.Transfer(m_Settings.alignment, "m_Alignment");
    transfer.Transfer(m_Settings.tabSize, "m_TabSize");
    transfer.Transfer(m_Settings.fontOverride.size, "m_FontSize");
    transfer.Transfer(m_Settings.fontOverride.style, "m_FontStyle");
    transfer.Transfer(m_Settings.font, "m_Font");
}
VEXIL_DEFINE_TRANSFER(TextMesh)

TextMesh::~TextMesh() {
    if (Mesh* mesh = m_Mesh.GetIfLoaded()) DeleteObject(mesh);
}

void TextMesh::Reset() {
    // Fields that are not named here return to their defaults, such as a tab size of 4. The mesh
    // keeps its old look until `ApplyToMesh`.
    m_Settings = {.text = m_Settings.text, .font = m_Settings.font, .fontOverride = m_Settings.fontOverride};
}

void TextMesh::AwakeAfterLoad(AwakeMode) {
    if (IsActive()) ApplyToMesh();
}

void TextMesh::RebuildAllTextMeshes() {
    for (Object* object : FindObjectsOfClass(kClassID)) static_cast<TextMesh*>(object)->ApplyToMesh();
}

Mesh& TextMesh::GetMesh() {
    // Also replaces a mesh that has been unloaded since it was made.
    if (!m_Mesh.GetIfLoaded()) m_Mesh = &Mesh::CreateHidden();
    return *m_Mesh.GetIfLoaded();
}

Font* TextMesh::GetFont() const {
    Font* font = m_Settings.font.Dereference();
    return font ? font : Font::GetDefault();
}

void TextMesh::ApplyToMesh() {
    Mesh& mesh = GetMesh();
    // This comes before the font check, so that without a font the renderer shows the emptied mesh
    // and no earlier text.
    if (auto* renderer = FindComponent<MeshRenderer>()) renderer->SetSharedMesh(&mesh);
    const Font* font = GetFont();
    if (!font) return mesh.Clear();

    std::u16string text;
    ConvertUTF8toUTF16(m_Settings.text, text);
    // `tabWidth` below is multiplied by this size too: 4 tab units of 8 at size 0.5 make tab stops
    // 16 apart.
    const float size = m_Settings.characterSize * (font->IsGridFont() ? 1 : TextGenerationParams::kPixelFontScale);
    const TextGenerationParams params{
        .font = *font,
        .text = text,
        .anchor = m_Settings.anchor,
        .alignment = m_Settings.alignment,
        .fontOverride = m_Settings.fontOverride,
        .offsetZ = m_Settings.offsetZ,
        .characterSize = size,
        .lineSpacing = m_Settings.lineSpacing,
        .tabWidth = m_Settings.tabSize * font->GetTabUnitWidth() * size,
    };
    TextGeometry geometry;
    const AABB bounds = params.Layout(geometry);
    geometry.CopyTo(mesh);
    mesh.SetBounds(bounds);
}

}  // namespace vexil
