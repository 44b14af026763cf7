/*
 * Checks how text turns into quads in two layouts: TextGenerationParams, whose y grows upwards,
 * and WrapText, which breaks lines at a width, lets y grow downwards and also yields cursor
 * positions. The expected numbers follow from the test font's measures: a letter advances 10 and
 * its square starts 1 further in, a space advances 5, a line is 12 high, and a V moves 2 closer to
 * an A before it. Further tests run frames in the fixture's engine to cover the TextMesh component
 * and the labels that TextMeshGenerator2 keeps between calls.
 */
#include "engine/scene/lifetime/Destruction.h"
#include "engine/text/TextMesh.h"
#include "engine/text/TextMeshGenerator2.h"
#include "tests/base/MathMatchers.h"
#include "tests/support/RenderFixture.h"
#include "tests/support/TestFont.h"

namespace vexil {
namespace {

using testing::ElementsAreArray;
using Points = std::vector<std::pair<float, float>>;

class TextLayout : public RenderFixture {
protected:
    TextLayout() : RenderFixture(64, 64, UseClass<Font, TextMesh>) {}

    /// The first corner of each quad.
    static Points GetCorners(const TextGeometry& geometry) {
        // A character takes four vertices even if it is a blank, a tab or a line break, so without
        // clipping entry i belongs to character i of the text.
        Points corners;
        for (size_t i = 0; i < geometry.positions.size(); i += 4) {
            corners.emplace_back(geometry.positions[i].x, geometry.positions[i].y);
        }
        return corners;
    }

    Font& font = CreateTestFont();
};

TEST_F(TextLayout, PlacesEachCharacter) {
    // Tab stops count from the line's own start, before it is aligned: in the centred case the
    // second line is 25 + 10 = 35 wide against 40, so it shifts by 2.5 and b lands on 25 + 1 + 2.5
    // = 28.5. Trailing blanks do not count for alignment, hence the a at 20 - 10 + 1 = 11.
    // Snapping rounds the advance, 2.6 to 3, so c stands at 6, where rounding its sum of 5.46
    // would give 5.
    const std::pair<TextGenerationParams, Points> cases[] = {
        {{font, u""}, {}},
        {{font, u"a b\nc"}, {{1, 0}, {10, 0}, {16, 0}, {0, -12}, {1, -12}}},
        {{font, u"AVA"}, {{1, 0}, {9, 0}, {19, 0}}},
        {{.font = font, .text = u"\ta\tb", .tabWidth = 25}, {{25, 0}, {26, 0}, {50, 0}, {51, 0}}},
        {{.font = font, .text = u"a\tb", .tabWidth = 0}, {{1, 0}, {10, 0}, {11, 0}}},
        {{.font = font, .text = u"ab", .anchor = TextAnchor::kMiddleCenter}, {{-9, 6}, {1, 6}}},
        {{.font = font, .text = u"a \nbc", .alignment = TextAlignment::kRight},
         {{11, 0}, {20, 0}, {0, -12}, {1, -12}, {11, -12}}},
        {{.font = font, .text = u"abcd\na\tb", .alignment = TextAlignment::kCenter, .tabWidth = 25},
         {{1, 0}, {11, 0}, {21, 0}, {31, 0}, {0, -12}, {3.5f, -12}, {27.5f, -12}, {28.5f, -12}}},
        {{.font = font, .text = u"ab", .characterSize = 0.5f, .letterSpacing = 2}, {{0.5f, 0}, {6.5f, 0}}},
        {{.font = font, .text = u"abc", .characterSize = 0.26f, .pixelSnap = true}, {{0, 0}, {3, 0}, {6, 0}}},
        {{.font = font, .text = u"abc\nd", .clipSize = Vector2f{10, 10}}, {{1, 0}, {11, 0}, {0, -12}}},
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        TextGeometry geometry;
        cases[i].first.Layout(geometry);
        EXPECT_THAT(GetCorners(geometry), ElementsAreArray(cases[i].second)) << "case " << i;
    }
}

TEST_F(TextLayout, AFlippedGlyphExchangesTwoCornersOfItsPictureInBothLayouts) {
    font.GetData().characterRects.push_back({.index = '!', .uv = {0, 0, 1, 1}, .vert = {0, 0, 8, -4}, .flipped = true});
    font.AwakeAfterLoad(AwakeMode::kLoaded);
    TextGeometry plain;
    TextGenerationParams{font, u"!"}.Layout(plain);
    for (const TextGeometry& geometry : {plain, WrapText(u"!", font, {}).geometry}) {
        EXPECT_THAT(std::span(geometry.uv).first(4), ElementsAreArray<Vector2f>({{1, 0}, {1, 1}, {0, 1}, {0, 0}}));
    }
}

TEST_F(TextLayout, BoundsLeaveOutTrailingBlanks) {
    // The width is 30, without the two blanks of 5, and the last line break adds no third line to
    // the height of 24. WrapText does count such a line.
    const TextGenerationParams params{.font = font, .text = u"abc  \nd\n", .anchor = TextAnchor::kLowerRight};
    EXPECT_EQ(params.GetBounds(), (AABB{{-15, 12, 0}, {15, 12, 0}}));
}

TEST_F(TextLayout, IsMeasuredAsWideAsItIsDrawn) {
    for (const char16_t* text : {u"a\tb", u"a \t\tb", u"AVA", u"a b"}) {
        for (const bool snaps : {false, true}) {
            const TextGenerationParams params{.font = font,
                                              .text = text,
                                              .alignment = TextAlignment::kCenter,
                                              .characterSize = 0.77f,
                                              .tabWidth = 25,
                                              .pixelSnap = snaps};
            TextGeometry geometry;
            const AABB bounds = params.Layout(geometry);
            // The last letter's square ends 1 before its advance does.
            const float end = geometry.positions[geometry.positions.size() - 2].x + 0.77f;
            // Snapped positions are whole numbers, so the two ends may differ by up to 1; without
            // snapping they differ by no more than float error.
            EXPECT_NEAR(bounds.m_Center.x + bounds.m_Extent.x, end, snaps ? 1 : 1e-4f) << testing::PrintToString(text);
        }
    }
}

TEST_F(TextLayout, AnUnavailableSizeIsReportedOnceForEachFont) {
    for (int frame = 0; frame < 3; ++frame) {
        TextGeometry geometry;
        // The parameters are new in each pass, so the memory of having reported must outlive them.
        TextGenerationParams{.font = font, .text = u"abc", .fontOverride = {.size = 20}}.Layout(geometry);
    }
    EXPECT_EQ(engine.log.Count(Font::kOverrideMessage), 1);
}

TEST_F(TextLayout, AHugeTextStaysWithinSixteenBitIndicesAndIsReportedOnce) {
    const std::u16string text(20000, 'a');
    TextGeometry geometry;
    TextGenerationParams{font, text}.Layout(geometry);
    // With four vertices to a quad, 16383 quads end at index 65531, which still fits into 16 bits.
    EXPECT_EQ(std::ranges::max(geometry.indices), 4 * 16383 - 1);

    const TextMeshGenerator2& generator = TextMeshGenerator2::Get(text, &font, {});
    EXPECT_EQ(generator.GetCursorPosition({}, 19000).x, 16382 * 10);
    // Both layouts have run on this text by now, and together they may log it once.
    EXPECT_EQ(engine.log.Count("characters, only the first"), 1);
}

TEST_F(TextLayout, ATextMeshIsDrawnAndFollowsItsFont) {
    AddCamera(engine, Orthographic());
    auto& text = engine.Spawn<TextMesh>();
    text.FindComponent<Transform>()->SetPosition({0, 0, 5});
    auto* renderer = text.FindComponent<MeshRenderer>();
    if (!renderer) renderer = AddComponent<MeshRenderer>(*text.GetGameObject());
    renderer->SetMaterial(&CreatePlainMaterial(ColorRGBAf::kWhite), 0);
    text.GetSettings() = {.text = "a", .font = &font, .fontOverride = {}, .anchor = TextAnchor::kMiddleCenter};
    // New settings reach the mesh through this call. A letter of 10 by 12 font units then measures
    // 1 by 1.2, so its extent is half of that.
    text.ApplyToMesh();
    EXPECT_TRUE(IsNear(text.GetMesh().GetBounds().m_Extent, {0.5f, 0.6f, 0}));
    EXPECT_THAT(RenderCentre(), IsColor(kWhite));

    font.GetData().characterRects.clear();
    // The text is not applied again here: it has to notice by itself that its font lost the
    // glyphs.
    font.AwakeAfterLoad(AwakeMode::kDefault);
    EXPECT_THAT(RenderCentre(), IsColor(kBlack));

    // A PPtr is looked up when it is used, so it can tell that the mesh is gone, where a reference
    // would dangle.
    const PPtr<Mesh> mesh = &text.GetMesh();
    DestroyObjectWithChecks(text.GetGameObject());
    EXPECT_EQ(mesh.GetIfLoaded(), nullptr);
}

TEST_F(TextLayout, WrapsWordsAndBreaksThoseThatFillALine) {
    struct Case {
        std::u16string_view text;
        WrapSettings settings;
        Points cursors;
        Rectf extent;
    };
    // A word that does not fit moves to the next line whole and is split there if it is still too
    // wide: " abc" at 28 becomes a blank, "ab" and "c". A line takes at least one letter, even at
    // width 5. Blanks at a break stay behind and may hang over the right edge, as the cursor at 5
    // shows. The tab after "ab" would reach 32, beyond 30, so c stands at stop 16 of the next
    // line. Halves round up for cursors, -12.5 to -12, but the extent starts at -13.
    const Case cases[] = {
        {u"", {}, {{0, 0}}, {0, 0, 0, 12}},
        {u"a\n", {}, {{0, 0}, {10, 0}, {0, 12}}, {0, 0, 10, 24}},
        {u"ab", {.wrapWidth = -1}, {{0, 0}, {10, 0}, {20, 0}}, {0, 0, 20, 12}},
        {u"a bc", {.wrapWidth = 30}, {{0, 0}, {10, 0}, {0, 12}, {10, 12}, {20, 12}}, {0, 0, 20, 24}},
        {u"a  bc",
         {.anchor = TextAnchor::kUpperRight, .wrapWidth = 30},
         {{-10, 0}, {0, 0}, {5, 0}, {-20, 12}, {-10, 12}, {0, 12}},
         {-20, 0, 20, 24}},
        {u" abc", {.wrapWidth = 28}, {{0, 0}, {0, 12}, {10, 12}, {0, 24}, {10, 24}}, {0, 0, 20, 36}},
        {u"ab", {.wrapWidth = 5}, {{0, 0}, {0, 12}, {10, 12}}, {0, 0, 10, 24}},
        {u"abc", {.wrapWidth = 25}, {{0, 0}, {10, 0}, {0, 12}, {10, 12}}, {0, 0, 20, 24}},
        {u"ab\tc", {.wrapWidth = 30, .tabSize = 16}, {{0, 0}, {10, 0}, {20, 0}, {16, 12}, {26, 12}}, {0, 0, 26, 24}},
        {u"ab\nc", {TextAnchor::kUpperCenter}, {{-10, 0}, {0, 0}, {10, 0}, {-5, 12}, {5, 12}}, {-10, 0, 20, 24}},
        {u"a b", {TextAnchor::kUpperCenter}, {{-12, 0}, {-2, 0}, {3, 0}, {13, 0}}, {-13, 0, 25, 12}},
        {u"AV", {TextAnchor::kUpperRight}, {{-18, 0}, {-8, 0}, {0, 0}}, {-18, 0, 18, 12}},
        {u"ab c", {TextAnchor::kLowerRight, 30}, {{-20, 0}, {-10, 0}, {0, 0}, {-10, 12}, {0, 12}}, {-20, 0, 20, 24}},
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        const WrappedText wrapped = WrapText(cases[i].text, font, cases[i].settings);
        Points cursors;
        for (const Vector2f cursor : wrapped.cursorPositions) cursors.emplace_back(cursor.x, cursor.y);
        EXPECT_THAT(cursors, ElementsAreArray(cases[i].cursors)) << "case " << i;
        EXPECT_EQ(wrapped.extent, cases[i].extent) << "case " << i;
    }
    // Entry 2 is the b, since the blank before it has a quad too.
    EXPECT_EQ(GetCorners(WrapText(u"a bc", font, {.wrapWidth = 30}).geometry)[2], std::pair(1.0f, 12.0f));
}

TEST_F(TextLayout, APointFindsTheCursorThatLiesThere) {
    constexpr std::u16string_view kText = u"the quick brown\nfox jumps";
    const Rectf rect = {7, 9, 120, 100};
    for (int anchor = 0; anchor < 9; ++anchor) {
        const auto& text = TextMeshGenerator2::Get(kText, &font, {static_cast<TextAnchor>(anchor), rect.width});
        for (int index = 0; index <= std::ssize(kText); ++index) {
            // One to the right and half a line down is a point inside the line, nearer to this
            // cursor than to its neighbours.
            const Vector2f nearCursor = text.GetCursorPosition(rect, index) + Vector2f{1, 6};
            EXPECT_EQ(text.GetCursorIndexAtPosition(rect, nearCursor), index) << "anchor " << anchor;
        }
        // Height decides before the horizontal place: below the text is its end even at the far
        // left, and above it is the start even at the far right.
        EXPECT_EQ(text.GetCursorIndexAtPosition(rect, {0, 500}), std::ssize(kText));
        EXPECT_EQ(text.GetCursorIndexAtPosition(rect, {500, -500}), 0);
    }
    const auto& corner = TextMeshGenerator2::Get(u"a", &font, {TextAnchor::kLowerRight});
    // The rectangle's right edge is 7 + 120 = 127, and the line's top lies 12 above the bottom
    // edge, 9 + 100 - 12 = 97.
    EXPECT_EQ(corner.GetCursorPosition(rect, 1), (Vector2f{127, 97}));
}

TEST_F(TextLayout, ALabelIsBuiltOnceForEachFontAndDroppedAfterSixUnusedFrames) {
    const Font& otherFont = CreateTestFont();
    engine.steps.afterUpdate = TextMeshGenerator2::GarbageCollect;
    const auto countMeshes = [] { return Object::FindObjectsOfClass(ClassID::kMesh).size(); };
    const size_t otherMeshes = countMeshes();
    for (int frame = 0; frame < 10; ++frame) {
        // The frame runs before the requests, so the last use comes after the tenth frame and the
        // unused frames are counted from there.
        engine.RunFrames();
        TextMeshGenerator2::Get(u"Score", &font, {.anchor = TextAnchor::kLowerLeft, .fontOverride = {.style = 1}});
        TextMeshGenerator2::Get(u"Score", &font, {.anchor = TextAnchor::kDontCare});
        TextMeshGenerator2::Get(u"Score", &otherFont, {.anchor = TextAnchor::kDontCare});
    }
    EXPECT_EQ(engine.log.Count(Font::kOverrideMessage), 1);

    engine.RunFrames(5);
    // Three requests make two meshes: kDontCare accepts the label already built for kLowerLeft,
    // while the other font needs its own. Both survive five unused frames and go in the sixth.
    EXPECT_EQ(countMeshes(), otherMeshes + 2);
    engine.RunFrames(1);
    EXPECT_EQ(countMeshes(), otherMeshes);
}

}  // namespace
}  // namespace vexil
