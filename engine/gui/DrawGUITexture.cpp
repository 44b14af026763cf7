#include "engine/gui/DrawGUITexture.h"

#include <array>

#include "base/Log.h"
#include "engine/graphics/device/DynamicVBO.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/texture/Texture.h"

namespace vexil {
namespace {

/// A line of the grid: where it lies on the screen and in the texture.
struct GridLine {
    float position;
    float uv;
};

/// The two edges along one axis and, between them, the inner sides of the borders.
struct GridAxis {
    std::array<GridLine, 4> lines;
    int count;
};

/// `direction` is -1 if the screen coordinate falls while the texture coordinate rises.
GridAxis MakeAxis(GridLine low, GridLine high, std::pair<float, float> borders, float direction, int texels,
                  bool hasBorders) {
    low.position = GetGfxDevice().SnapToPixel(low.position);
    high.position = GetGfxDevice().SnapToPixel(high.position);
    if (!hasBorders) return {{low, high}, 2};

    // Where there is no room for both borders, they share what there is.
    const float room = std::max((high.position - low.position) * direction, 0.0f);
    const float step = direction * std::min(room / std::max(borders.first + borders.second, 1.0f), 1.0f);
    const float texel = 1 / static_cast<float>(texels);
    const GridLine innerLow = {low.position + step * borders.first, low.uv + borders.first * texel};
    const GridLine innerHigh = {high.position - step * borders.second, high.uv - borders.second * texel};
    return {{low, innerLow, innerHigh, high}, 4};
}

/// Fills the dynamic buffer with one cell, or with nine for a picture with borders. Gives the number of triangles.
int BuildGUITextureMesh(const GUIPicture& picture, DynamicVBO& buffer) {
    const Rectf& rect = picture.screenRect;
    const Rectf& source = picture.sourceRect;
    const GUIBorders& borders = picture.borders;
    const bool hasBorders = borders != GUIBorders{};
    const bool isUp = picture.yAxis == GUIPicture::YAxis::kUp;
    const GridAxis columns = MakeAxis({rect.x, source.x}, {rect.GetXMax(), source.GetXMax()},
                                      {borders.left, borders.right}, 1, picture.texture->GetDataWidth(), hasBorders);
    const GridAxis rows =
        MakeAxis({isUp ? rect.y : rect.GetYMax(), source.y}, {isUp ? rect.GetYMax() : rect.y, source.GetYMax()},
                 {borders.bottom, borders.top}, isUp ? 1 : -1, picture.texture->GetDataHeight(), hasBorders);

    const int side = columns.count;
    const int triangleCount = 2 * (side - 1) * (side - 1);
    const DynamicVBO::Chunk chunk =
        buffer.GetChunk(ColoredVertex::kChannels, side * side, 3 * triangleCount, ChunkMode::kIndexedTriangles);
    ColoredVertex* vertices = chunk.GetVertices<ColoredVertex>();
    uint16_t* indices = chunk.indices;
    for (int row = 0; row < side; ++row) {
        for (int column = 0; column < side; ++column) {
            const GridLine x = columns.lines[column];
            const GridLine y = rows.lines[row];
            const int corner = row * side + column;
            vertices[corner] = {{x.position, y.position, 0}, picture.color, {x.uv, y.uv}};
            if (row + 1 == side || column + 1 == side) continue;
            for (const int step : {0, side, 1, 1, side, side + 1}) *indices++ = static_cast<uint16_t>(corner + step);
        }
    }
    buffer.ReleaseChunk(side * side, 3 * triangleCount);
    return triangleCount;
}

/// Materials bind a copy of the texture that is stretched to powers of two. Here texels must stay pixels, so the padded
/// copy takes its place.
void SetGUITextureOnSheet(ShaderLang::PropertySheet& sheet, Texture& texture) {
    static const FastPropertyName kMainTexture("_MainTex");
    ShaderLang::TexEnv& slot = sheet.SetTexture(kMainTexture, &texture);
    if (texture.GetTextureID() == texture.GetMainTextureID()) return;

    const int skippedLevels = texture.HasMipMap() ? Texture::GetMasterTextureLimit() : 0;
    const auto getUsedShare = [&](int dataSize, int storageSize) {
        const int storage = storageSize >> skippedLevels;
        return storage < 1 ? 1 : static_cast<float>(dataSize >> skippedLevels) / static_cast<float>(storage);
    };
    slot.SetTextureRaw(texture.GetTextureID(), {getUsedShare(texture.GetDataWidth(), texture.GetGLWidth()),
                                                getUsedShare(texture.GetDataHeight(), texture.GetGLHeight())});
    slot.SetMipBias(texture.GetSettings().m_MipBias);
}

}  // namespace

void DrawGUITexture(const GUIPicture& picture, Material* material) {
    if (!picture.texture) {
        LogError("DrawGUITexture: texture is null");
        return;
    }
    if (!material) material = GetBuiltinShaderMaterial("Internal-GUITexture.shader");
    if (!material) return;
    SetGUITextureOnSheet(material->GetProperties(), *picture.texture);

    DynamicVBO& buffer = GetGfxDevice().GetDynamicVBO();
    const int triangleCount = BuildGUITextureMesh(picture, buffer);
    for (int pass = 0; pass < material->GetPassCount(); ++pass) {
        if (const ChannelAssigns* bindings = material->SetPass(pass)) buffer.DrawChunk(*bindings, triangleCount);
    }
}

}  // namespace vexil
