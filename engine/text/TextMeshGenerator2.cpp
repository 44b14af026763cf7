/*
 * Caches wrapped texts as meshes and converts between caret indices and points. `Get` looks a
 * request up by text, font and settings, lays it out only on a miss, and notes the frame of use.
 * `GarbageCollect` goes by that frame to drop what is no longer asked for. Drawing and caret
 * queries then work on the stored layout, whose coordinates are relative to `GetRawTextOffset`.
 */
#include "engine/text/TextMeshGenerator2.h"

#include <memory>
#include <unordered_map>
#include <utility>

#include "base/Log.h"
#include "engine/mesh/Mesh.h"
#include "engine/render/renderers/SubMeshDrawing.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

using Generators = std::vector<std::unique_ptr<TextMeshGenerator2>>;

/// By the hash of the text, as a long list may show thousands.
std::unordered_map<size_t, Generators> gCache;

}  // namespace

TextMeshGenerator2& TextMeshGenerator2::Get(std::u16string_view text, const Font* font, WrapSettings settings) {
    if (!font) font = Font::GetDefault();
    const bool ignoresOverride = font && !font->IsDynamic() && settings.fontOverride != FontOverride{};
    // Cleared before the lookup, so that requests that differ only in an ignored override share
    // one generator.
    if (ignoresOverride) settings.fontOverride = {};

    Generators& sameText = gCache[std::hash<std::u16string_view>()(text)];
    // Different texts can have the same hash, so `Matches` still compares the text itself.
    auto found =
        std::ranges::find_if(sameText, [&](const auto& cached) { return cached->Matches(text, font, settings); });
    if (found == sameText.end()) {
        // Warns only when a generator is made, not in each frame that finds it in the cache.
        if (ignoresOverride) LogWarning(Font::kOverrideMessage, font->GetInstanceID());
        if (settings.anchor == TextAnchor::kDontCare) settings.anchor = TextAnchor::kUpperLeft;
        // The list holds pointers, so its growth doesn't move generators that were handed out
        // earlier.
        found = sameText.emplace(sameText.end(), new TextMeshGenerator2(text, font, settings));
    }
    (*found)->MarkUsed();
    return **found;
}

void TextMeshGenerator2::GarbageCollect() {
    const int frame = GetTimeManager().GetFrameCount();
    for (auto& [hash, generators] : gCache) {
        // One last used in frame 10 is kept in frame 15 and dropped in frame 16.
        std::erase_if(generators,
                      [&](const auto& cached) { return frame - cached->m_LastUsedFrame >= kLifetimeFrames; });
    }
    std::erase_if(gCache, [](const auto& entry) { return entry.second.empty(); });
}

// Destroys the generators, so references from `Get` must not be used afterwards.
void TextMeshGenerator2::ClearCache() {
    gCache.clear();
}

std::vector<std::u16string> TextMeshGenerator2::GetShownTexts() {
    std::vector<std::u16string> texts;
    for (const auto& [hash, generators] : gCache) {
        for (const auto& cached : generators) {
            // `Get` marks a generator as well, so a text that was only measured in this frame
            // counts as shown. The order is that of the hash map.
            if (cached->m_LastUsedFrame == GetTimeManager().GetFrameCount()) texts.push_back(cached->m_Text);
        }
    }
    return texts;
}

// Starts with one cursor position, so that without a font the caret queries still have an element
// to clamp to.
TextMeshGenerator2::TextMeshGenerator2(std::u16string_view text, const Font* font, const WrapSettings& settings)
    : m_Text(text), m_Font(font), m_Settings(settings), m_CursorPositions(1) {
    if (!font) return;

    WrappedText wrapped = WrapText(text, *font, settings);
    Mesh& mesh = Mesh::CreateHidden();
    wrapped.geometry.CopyTo(mesh);
    m_Mesh = &mesh;
    m_CursorPositions = std::move(wrapped.cursorPositions);
    m_Extent = wrapped.extent;
    m_LineHeight = wrapped.lineHeight;
}

TextMeshGenerator2::~TextMeshGenerator2() {
    if (Mesh* mesh = m_Mesh.GetIfLoaded()) Object::DeleteObject(mesh);
}

bool TextMeshGenerator2::Matches(std::u16string_view text, const Font* font, WrapSettings settings) const {
    // Takes on this generator's own anchor, so the comparison of the whole settings passes
    // whatever the anchor is.
    if (settings.anchor == TextAnchor::kDontCare) settings.anchor = m_Settings.anchor;
    return m_Font == font && m_Settings == settings && m_Text == text;
}

void TextMeshGenerator2::MarkUsed() {
    m_LastUsedFrame = GetTimeManager().GetFrameCount();
}

void TextMeshGenerator2::Render(const ChannelAssigns& bindings) {
    if (Mesh* mesh = m_Mesh.GetIfLoaded()) DrawMesh(bindings, *mesh, 0);
    MarkUsed();
}

// Only y subtracts the extent, because the layout has already aligned the lines around x = 0.
// Centred in a rectangle at (10, 0) of 100 by 50, a block 20 high gets the offset (60, 15).
Vector2f TextMeshGenerator2::GetRawTextOffset(const Rectf& rect) const {
    const Vector2f anchor = GetAnchorFraction(m_Settings.anchor);
    return {RoundToPixel(rect.x + rect.width * anchor.x),
            RoundToPixel(rect.y + (rect.height - m_Extent.height) * anchor.y)};
}

Vector2f TextMeshGenerator2::GetCursorPosition(const Rectf& rect, int index) const {
    const int last = static_cast<int>(m_CursorPositions.size()) - 1;
    return m_CursorPositions[std::clamp(index, 0, last)] + GetRawTextOffset(rect);
}

// Lines are told apart by y first, then halfway points between neighbours decide. With cursors at
// x = 0, 10 and 20, the middle one is nearest from 5 to 15. A neighbour on another line is
// ignored, so a point past a line's end stays with its last cursor.
int TextMeshGenerator2::CompareWithCursor(Vector2f point, size_t index) const {
    const Vector2f cursor = m_CursorPositions[index];
    if (cursor.y <= point.y - m_LineHeight) return 1;
    if (point.y < cursor.y) return -1;

    const Vector2f next = m_CursorPositions[std::min(index + 1, m_CursorPositions.size() - 1)];
    if (next.y == cursor.y && point.x > (next.x + cursor.x) / 2) return 1;
    const Vector2f previous = m_CursorPositions[index == 0 ? 0 : index - 1];
    if (previous.y == cursor.y && point.x < (previous.x + cursor.x) / 2) return -1;
    return 0;
}

// A binary search, which relies on the cursors being ordered by line and then by x.
int TextMeshGenerator2::GetCursorIndexAtPosition(const Rectf& rect, Vector2f point) const {
    point -= GetRawTextOffset(rect);
    int low = 0;
    int high = static_cast<int>(m_CursorPositions.size()) - 1;
    while (low <= high) {
        const int middle = (low + high) / 2;
        const int side = CompareWithCursor(point, middle);
        if (side == 0) return middle;
        if (side > 0) {
            low = middle + 1;
        } else {
            high = middle - 1;
        }
    }
    // A point before the first cursor leaves `high` at -1 and gives 0; one after the last leaves
    // it at the last index.
    return std::max(high, 0);
}

}  // namespace vexil
