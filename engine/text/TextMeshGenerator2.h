#pragma once

#include "engine/text/WrappedText.h"

namespace vexil {

class ChannelAssigns;

/// A wrapped text of the immediate-mode GUI, kept as a mesh for as long as it keeps being asked for. Rectangles and
/// points are in pixels, with y running downward.
class TextMeshGenerator2 {
public:
    /// A generator that has not been used for this many frames is dropped.
    static constexpr int kLifetimeFrames = 6;

    /// The cached generator for the request, else a new one; valid until the end of the frame. `TextAnchor::kDontCare`
    /// matches any anchor. A null font means the default font; if that is missing too, the text is empty.
    static TextMeshGenerator2& Get(std::u16string_view text, const Font* font, WrapSettings settings);
    /// Once a frame.
    static void GarbageCollect();
    static void ClearCache();
    /// The texts of this frame, for tests.
    static std::vector<std::u16string> GetShownTexts();

    ~TextMeshGenerator2();
    TextMeshGenerator2(const TextMeshGenerator2&) = delete;
    TextMeshGenerator2& operator=(const TextMeshGenerator2&) = delete;

    /// Draws around the origin; move it to `GetRawTextOffset` first.
    void Render(const ChannelAssigns& bindings);

    /// The block of all lines, relative to `GetRawTextOffset`.
    const Rectf& GetExtent() const { return m_Extent; }
    /// Where the text's origin lies when the text is anchored in `rect`.
    Vector2f GetRawTextOffset(const Rectf& rect) const;
    /// The top of the caret before the character at `index`, which is clamped to the text.
    Vector2f GetCursorPosition(const Rectf& rect, int index) const;
    /// The caret position nearest to `point` on its line.
    int GetCursorIndexAtPosition(const Rectf& rect, Vector2f point) const;

private:
    TextMeshGenerator2(std::u16string_view text, const Font* font, const WrapSettings& settings);

    bool Matches(std::u16string_view text, const Font* font, WrapSettings settings) const;
    /// Negative if `point` lies before cursor `index`, positive if after it, and 0 if that is the nearest.
    int CompareWithCursor(Vector2f point, size_t index) const;
    void MarkUsed();

    std::u16string m_Text;
    PPtr<Font> m_Font;
    WrapSettings m_Settings;

    PPtr<Mesh> m_Mesh;  ///< Owned.
    std::vector<Vector2f> m_CursorPositions;
    Rectf m_Extent;
    float m_LineHeight = 0;
    int m_LastUsedFrame = 0;
};

}  // namespace vexil
