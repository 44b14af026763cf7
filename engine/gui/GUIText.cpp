/*
 * Lays out a string and draws it as textured triangles over a camera's viewport, or measures the
 * rectangle it covers there. Both paths choose a font, turn the settings into layout parameters
 * and map layout units to pixels through the same matrix, so measuring and drawing agree for the
 * same viewport. The parameters refer to a member buffer that the next conversion overwrites, so
 * each path uses them at once.
 */
#include "engine/gui/GUIText.h"

#include "base/Log.h"
#include "base/text/Unicode.h"
#include "engine/graphics/device/DynamicVBO.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/material/Material.h"
#include "engine/object/DefineTransfer.h"
#include "engine/render/camera/DeviceMatrices.h"
#include "engine/scene/Transform.h"

namespace vexil {
namespace {

/// The share of the viewport that one layout unit covers at scale 1, unless the text is pixel-correct.
constexpr float kViewportSharePerUnit = 0.05f;

// Only positions and texture coordinates are supplied, since the colour of a text comes from its
// material. The counts released equal the counts requested, so the chunk is used in full.
void FillChunk(const TextGeometry& geometry, DynamicVBO& buffer) {
    const VertexStreamData source{
        .channels = {geometry.positions.data(), nullptr, nullptr, geometry.uv.data()},
        .vertexCount = static_cast<int>(geometry.positions.size()),
        .indexCount = static_cast<int>(geometry.indices.size()),
    };
    const DynamicVBO::Chunk chunk =
        buffer.GetChunk(source.GetChannelMask(), source.vertexCount, source.indexCount, ChunkMode::kIndexedTriangles);
    InterleaveVertexChannels(source, chunk.vertices);
    std::ranges::copy(geometry.indices, chunk.indices);
    buffer.ReleaseChunk(source.vertexCount, source.indexCount);
}

}  // namespace

template <class TransferFunction>
void GUIText::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(3);
    transfer.Transfer(m_Settings.text, "m_Text", kMetaSimple);
    transfer.Transfer(m_Settings.anchor, "m_Anchor", kMetaSimple);
    transfer.Transfer(m_Settings.alignment, "m_Alignment", kMetaSimple);
    transfer.Transfer(m_Settings.pixelOffset, "m_PixelOffset");
    transfer.Transfer(m_Settings.lineSpacing, "m_LineSpacing");
    transfer.Transfer(m_Settings.tabSize, "m_TabSize");
    transfer.Transfer(m_Settings.font, "m_Font");
    transfer.Transfer(m_Settings.material, "m_Material");
    // The stored names are flat while the members are nested: m_FontSize and m_FontStyle both land
    // in fontOverride.
    transfer.Transfer(m_Settings.fontOverride.size, "m_FontSize");
    transfer.Transfer(m_Settings.fontOverride.style, "m_FontStyle");
    transfer.Transfer(m_Settings.pixelCorrect, "m_PixelCorrect");
}
VEXIL_DEFINE_TRANSFER(GUIText)

void GUIText::Reset() {
    // Settings not listed here fall back to their member initialisers, for example a line spacing
    // of 1 and a tab size of 4. A new setting that must survive a reset therefore has to be added
    // to this list.
    m_Settings = {.text = m_Settings.text,
                  .font = m_Settings.font,
                  .material = m_Settings.material,
                  .fontOverride = m_Settings.fontOverride};
}

// Font and material are replaced separately: a material set without a font is kept and paired with
// the default font. If the default font is needed but cannot be loaded, both results are null,
// even if one of the two was set.
std::pair<Font*, Material*> GUIText::GetFontAndMaterial() const {
    Font* font = m_Settings.font.Dereference();
    Material* material = m_Settings.material.Dereference();
    if (font && !material) material = font->GetDefaultMaterial();
    if (font && material) return {font, material};

    Font* defaultFont = Font::GetDefault();
    if (!defaultFont) {
        LogInfo("Couldn't load default font!");
        return {};
    }
    // Also reached by a font that is set but has no material of its own; it keeps its glyphs and
    // borrows the default font's material.
    if (!material) material = defaultFont->GetDefaultMaterial();
    if (!material) {
        LogInfo("Couldn't load default font material!");
        return {};
    }
    return {font ? font : defaultFont, material};
}

// Converts the text into m_Units, which the result refers to, so a second call changes the text
// under an earlier result.
TextGenerationParams GUIText::FillTextParams(const Font& font) {
    ConvertUTF8toUTF16(m_Settings.text, m_Units);
    const float scale = m_Settings.pixelCorrect || font.IsGridFont() ? 1 : TextGenerationParams::kPixelFontScale;
    return {
        .font = font,
        .text = m_Units,
        .anchor = m_Settings.anchor,
        .alignment = m_Settings.alignment,
        .fontOverride = m_Settings.fontOverride,
        .characterSize = scale,
        .lineSpacing = m_Settings.lineSpacing,
        .tabWidth = m_Settings.tabSize * font.GetTabUnitWidth() * scale,
        .pixelSnap = m_Settings.pixelCorrect,
    };
}

Matrix4x4f GUIText::GetTextToPixelMatrix(const Font& font, Vector2f viewport) const {
    const Vector3f position = GetTransform().GetPosition();
    const Vector2f offset = m_Settings.pixelOffset;
    // Pixel-correct text ignores the transform's scale. Its origin is snapped to the pixel grid,
    // as a fraction of a pixel would blur glyphs drawn texel for pixel.
    if (m_Settings.pixelCorrect) {
        const float pixelsPerUnit = 1 / font.GetPixelScale();
        const Vector3f origin = {GetGfxDevice().SnapToPixel(offset.x + viewport.x * position.x),
                                 GetGfxDevice().SnapToPixel(offset.y + viewport.y * position.y), 0};
        return Matrix4x4f().SetTranslate(origin).Scale({pixelsPerUnit, pixelsPerUnit, 1});
    }
    const Vector3f scale = GetTransform().GetLossyScale() * kViewportSharePerUnit;
    // The offset is divided by the viewport because the matrix below multiplies it back. With a
    // width of 800, position 0.5 and offset 40, the origin is 0.55 and lands on pixel 440. One
    // layout unit at scale 1 is then 0.05 * 800 = 40 pixels wide.
    const Vector3f origin = {position.x + offset.x / viewport.x, position.y + offset.y / viewport.y, 0};
    return Matrix4x4f().SetScale({viewport.x, viewport.y, 1}).Translate(origin).Scale({scale.x, scale.y, 1});
}

Rectf GUIText::GetScreenRect(Camera* camera) {
    const Font* font = m_Settings.text.empty() ? nullptr : GetFontAndMaterial().first;
    if (!font) return {};

    const MinMaxBox box = FillTextParams(*font).GetBounds().ToMinMax();
    const Matrix4x4f toPixels = GetTextToPixelMatrix(*font, GetViewportSize(camera));
    // The corner is transformed as a point and takes the translation; the size is transformed as a
    // vector and must not.
    const Vector3f corner = toPixels.MultiplyPoint3(box.m_Min);
    const Vector3f size = toPixels.MultiplyVector3(box.m_Max - box.m_Min);
    return {corner.x, corner.y, size.x, size.y};
}

void GUIText::RenderGUIElement(Camera& camera) {
    if (m_Settings.text.empty()) return;
    const auto [font, material] = GetFontAndMaterial();
    // The characters are prepared before the layout, and nothing is drawn in this call if that
    // fails.
    if (!font || !material || !font->PrepareCharacters()) return;

    FillTextParams(*font).Layout(m_Geometry);
    if (m_Geometry.indices.empty()) return;
    GfxDevice& device = GetGfxDevice();
    DynamicVBO& buffer = device.GetDynamicVBO();
    FillChunk(m_Geometry, buffer);

    const DeviceMatricesScope savedMatrices;
    const Vector2f viewport = GetViewportSize(&camera);
    LoadPixelMatrix({0, 0, viewport.x, viewport.y});
    // The projection works in pixels, so the view matrix is free to carry the layout's units into
    // them.
    device.SetViewMatrix(GetTextToPixelMatrix(*font, viewport));
    const int triangleCount = static_cast<int>(m_Geometry.indices.size() / 3);
    for (int pass = 0; pass < material->GetPassCount(); ++pass) {
        // All passes draw the one chunk filled above. A pass that yields no bindings is skipped
        // without stopping the rest.
        if (const ChannelAssigns* bindings = material->SetPass(pass)) buffer.DrawChunk(*bindings, triangleCount);
    }
}

}  // namespace vexil
