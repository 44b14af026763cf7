/*
 * Collects laid-out characters as quads and copies them into a mesh. Visible or blank, a character
 * adds four entries to both positions and uv, so character i has its vertices from 4 * i on. Only
 * visible glyphs add indices.
 */
#include "engine/text/TextGeometry.h"

#include <utility>

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/mesh/Mesh.h"
#include "engine/text/Font.h"

namespace vexil {
namespace {

bool gHasReportedLongText = false;  ///< Once is enough: texts are laid out in every frame.

}  // namespace

Vector2f GetAnchorFraction(TextAnchor anchor) {
    if (anchor < TextAnchor::kUpperLeft || anchor > TextAnchor::kLowerRight) return {};
    // Anchors count in rows of three: `kMiddleRight` is 5, so row 1 and column 2, which gives x =
    // 1 and y = 0.5.
    const auto [row, column] = std::div(static_cast<int>(anchor), 3);
    return {static_cast<float>(column) / 2, static_cast<float>(row) / 2};
}

float NextTabStop(float x, float tabWidth) {
    // With tabs of 32, x = 40 gives 64, and so does x = 32: a tab on a stop still moves on.
    return tabWidth > 0 ? tabWidth * (std::floor(x / tabWidth) + 1) : x;
}

std::u16string_view TextGeometry::Cut(std::u16string_view text, size_t most) {
    // The flag is touched only when a text is too long, so short texts don't use up the single
    // warning.
    if (text.size() > most && !std::exchange(gHasReportedLongText, true)) {
        LogWarning(Format("Of a text of %zu characters, only the first %zu are drawn. Divide it into several texts.",
                          text.size(), most));
    }
    return text.substr(0, most);
}

void TextGeometry::Clear() {
    positions.clear();
    uv.clear();
    indices.clear();
}

void TextGeometry::AddGlyph(Vector2f topLeft, Vector2f bottomRight, float z, const CharacterInfo& glyph) {
    // The indices must come before the vertices, as `positions.size()` is still the number of this
    // quad's first corner.
    for (const size_t corner : {1, 2, 0, 2, 3, 0}) indices.push_back(static_cast<uint16_t>(positions.size() + corner));
    positions.insert(positions.end(), {{topLeft.x, topLeft.y, z},
                                       {bottomRight.x, topLeft.y, z},
                                       {bottomRight.x, bottomRight.y, z},
                                       {topLeft.x, bottomRight.y, z}});
    const Rectf& uvRect = glyph.uv;
    uv.insert(uv.end(), {{uvRect.x, uvRect.GetYMax()},
                         {uvRect.GetXMax(), uvRect.GetYMax()},
                         {uvRect.GetXMax(), uvRect.y},
                         {uvRect.x, uvRect.y}});
    // Swapping the first and third corners mirrors the image across the diagonal through the other
    // two.
    if (glyph.flipped) std::swap(uv[uv.size() - 4], uv[uv.size() - 2]);
}

void TextGeometry::AddBlank(Vector2f position, float z) {
    positions.insert(positions.end(), 4, {position.x, position.y, z});
    uv.resize(positions.size());
}

void TextGeometry::CopyTo(Mesh& mesh) const {
    mesh.Clear();
    mesh.SetVertices(positions);
    mesh.SetUV(uv);
    mesh.SetIndices(indices, 0, 0);
}

}  // namespace vexil
