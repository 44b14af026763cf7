/*
 * Turns a flare's elements into textured quads in camera space. DrawElements places each element
 * on the line from the light through the centre of the view, works out its size and colour, and
 * asks GetCell for its picture; GetCell trims the cell that GetWholeCell finds for the layout. All
 * quads of a flare go into one chunk of the dynamic vertex buffer and are drawn together.
 */
#include "engine/render/effects/Flare.h"

#include "engine/graphics/device/DynamicVBO.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/object/DefineTransfer.h"
#include "engine/render/lights/RenderSettings.h"

namespace vexil {
namespace {

constexpr float kSizeUnit = 0.01f;
/// A turned quad is measured along its diagonal.
constexpr float kDiagonal = 1.4f;

Rectf GetGridCell(uint32_t index, uint32_t columns, const Rectf& first) {
    return {first.x + first.width * static_cast<float>(index % columns),
            first.y + first.height * static_cast<float>(index / columns), first.width, first.height};
}

Rectf GetWholeCell(int32_t layout, uint32_t index) {
    if (layout >= Flare::kGrid) {
        // Layout 4 gives 4 - 2 + 1 = 3 columns, so picture 5 lies in column 2, row 1, at (2/3,
        // 1/3).
        const uint32_t columns = layout - Flare::kGrid + 1;
        const float side = 1 / static_cast<float>(columns);
        return GetGridCell(index, columns, {0, 0, side, side});
    }
    if (index == 0) return {0, 0, 1, 0.5f};
    if (layout != Flare::kOneLargeTwoMediumEightSmall) return GetGridCell(index - 1, 2, {0, 0.5f, 0.5f, 0.25f});
    if (index < 3) return GetGridCell(index - 1, 1, {0, 0.5f, 0.5f, 0.25f});
    // The eight small pictures fill the lower right quarter in two columns: picture 10 becomes
    // index 7, column 1, row 3, at (0.75, 0.875).
    return GetGridCell(index - 3, 2, {0.5f, 0.5f, 0.25f, 0.125f});
}

ColorRGBA32 GetColor(const FlareElement& element, float brightness, const ColorRGBAf& lightColor) {
    if (!element.m_UseLightColor) return (element.m_Color * brightness).ToColorRGBA32();
    return (element.m_Color * lightColor * (element.m_Fade ? brightness : 1)).ToColorRGBA32();
}

}  // namespace

template <class TransferFunction>
void FlareElement::Transfer(TransferFunction& transfer) {
    transfer.Transfer(m_ImageIndex, "m_ImageIndex", kMetaSimple);
    transfer.Transfer(m_Position, "m_Position", kMetaSimple);
    transfer.Transfer(m_Size, "m_Size", kMetaSimple);
    transfer.Transfer(m_Color, "m_Color", kMetaSimple);
    transfer.Transfer(m_UseLightColor, "m_UseLightColor");
    transfer.Transfer(m_Rotate, "m_Rotate");
    transfer.Transfer(m_Zoom, "m_Zoom");
    transfer.Transfer(m_Fade, "m_Fade");
}

template <class Pass>
void Flare::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_FlareTexture, "m_FlareTexture", kMetaSimple);
    transfer.Transfer(m_TextureLayout, "m_TextureLayout", kMetaSimple);
    transfer.Transfer(m_Elements, "m_Elements", kMetaSimple);
    transfer.Transfer(m_UseFog, "m_UseFog");
}
VEXIL_DEFINE_TRANSFER(Flare)

void Flare::Reset() {
    m_Elements = {FlareElement()};
    m_TextureLayout = kOneLargeFourSmall;
    m_UseFog = true;
}

void Flare::SetTexture(PPtr<Texture> texture, int32_t layout) {
    m_FlareTexture = texture;
    m_TextureLayout = layout;
}

Rectf Flare::GetCell(uint32_t imageIndex) const {
    const Rectf cell = GetWholeCell(m_TextureLayout, imageIndex);
    const Vector2f margin = GetTexture() ? GetTexture()->GetTexelSize() / 2 : Vector2f();
    // The three larger pictures of this layout keep their margin only on the far sides.
    const Vector2f nearMargin = m_TextureLayout == kOneLargeTwoMediumEightSmall && imageIndex < 3 ? Vector2f() : margin;
    // The width loses both margins because the origin has already moved by the near one. With
    // texels of 1/64, the first cell of a 2 x 2 grid starts at 1/128 and is 0.5 - 2/128 wide, so
    // it ends 1/128 short of its neighbour.
    return {cell.x + nearMargin.x, cell.y + nearMargin.y, cell.width - nearMargin.x - margin.x,
            cell.height - nearMargin.y - margin.y};
}

void Flare::DrawElements(const Vector3f& point, float brightness, const ColorRGBAf& lightColor,
                         const ChannelAssigns& bindings) const {
    if (m_UseFog) brightness *= 1 - GetRenderSettings().CalcFogFactor(point.z);
    const Vector3f offCentre = {point.x, point.y, 0};
    const Vector3f outwards = NormalizeSafe(offCentre, Vector3f::kXAxis);

    const auto vertexCount = static_cast<int>(4 * m_Elements.size());
    DynamicVBO& buffer = GetGfxDevice().GetDynamicVBO();
    ColoredVertex* vertex =
        buffer.GetChunk(ColoredVertex::kChannels, vertexCount, 0, ChunkMode::kQuads).GetVertices<ColoredVertex>();
    for (const FlareElement& element : m_Elements) {
        // Points in front of the camera have a negative z, so the half size is negative too: size
        // 0.5 at z = -10 without zoom gives -0.05. For an unturned quad the first vertex, centre -
        // corner, is therefore the upper right one and takes the right and top edges of the cell.
        const float halfSize = element.m_Size * point.z * kSizeUnit * (element.m_Zoom ? brightness : 1);
        const Vector3f corner = (element.m_Rotate ? outwards * kDiagonal : Vector3f{1, 1, 0}) * halfSize;
        const Vector3f nextCorner = {-corner.y, corner.x, 0};
        // With the light at (4, 2, -10), position 1 gives (0, 0, -10) and position 1.5 gives (-2,
        // -1, -10), beyond the centre.
        const Vector3f centre = point - offCentre * element.m_Position;
        const ColorRGBA32 color = GetColor(element, brightness, lightColor);
        const Rectf cell = GetCell(element.m_ImageIndex);

        *vertex++ = {centre - corner, color, {cell.GetXMax(), 1 - cell.y}};
        *vertex++ = {centre - nextCorner, color, {cell.x, 1 - cell.y}};
        *vertex++ = {centre + corner, color, {cell.x, 1 - cell.GetYMax()}};
        *vertex++ = {centre + nextCorner, color, {cell.GetXMax(), 1 - cell.GetYMax()}};
    }
    buffer.ReleaseChunk(vertexCount);
    // Four vertices make two triangles.
    buffer.DrawChunk(bindings, vertexCount / 2);
}

}  // namespace vexil
