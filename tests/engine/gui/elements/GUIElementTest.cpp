/*
 * Renders pictures, texts and GUI styles through a camera with a GUILayer and checks where their
 * pixels land, which one is on top and which points hit them. Elements are placed by a transform
 * in fractions of the viewport plus an offset or inset in pixels, and most expected rectangles are
 * worked out from the middle of the window. FindPixels reads the target back and so measures what
 * was really drawn, while HitTest and GetScreenRect give the engine's own view of the same place.
 * A second fixture repeats this with three real pixels to each counted one, to see movement by
 * fractions.
 */
#include "engine/assets/BuiltinResources.h"
#include "engine/gui/GUIClip.h"
#include "engine/gui/GUIElementClasses.h"
#include "engine/gui/GUILayer.h"
#include "engine/gui/GUIStyle.h"
#include "engine/gui/GUIText.h"
#include "engine/gui/GUITexture.h"
#include "engine/host/ScreenManager.h"
#include "engine/render/camera/DeviceMatrices.h"
#include "engine/scene/lifetime/Destruction.h"
#include "platform/GL.h"
#include "tests/support/RenderFixture.h"
#include "tests/support/TestFont.h"

namespace vexil {
namespace {

// The middle, from which most numbers below are counted, is (240, 160).
constexpr int kWidth = 480;
constexpr int kHeight = 320;

class GUIElements : public RenderFixture {
protected:
    GUIElements() : RenderFixture(kWidth, kHeight, UseGUIElementClasses) {
        LoadBuiltinShader("Internal-GUITexture.shader");
        // The elements are drawn by this layer, not by the camera alone. The camera already exists
        // here, as member initializers run before the constructor's body.
        AddComponent<GUILayer>(*camera.GetGameObject());
    }

    /// Placed from the middle of the screen.
    GUITexture& AddPicture(Texture& texture, const Rectf& inset, float z = 0) {
        auto& picture = engine.Spawn<GUITexture>();
        // A scale of zero in x and y leaves the size to the pixel inset alone; z only decides the
        // order.
        picture.FindComponent<Transform>()->SetLocalTRS({0.5f, 0.5f, z}, {}, {0, 0, 1});
        picture.SetTexture(&texture);
        picture.SetPixelInset(inset);
        return picture;
    }

    /// In the middle of the screen; every letter is a red square with a green top left quarter.
    GUIText& AddText(const std::string& string) {
        Font& font = CreateTestFont();
        Material& material = CreateMaterial("Cull Off SetTexture [_MainTex] {}", "_MainTex (\"\", 2D) = \"white\" {}");
        // Texel rows start at the bottom, so the third texel is the top left one. The green
        // quarter shows whether a letter is upside down or mirrored.
        material.SetTexture(FastPropertyName("_MainTex"), &CreateTexture(2, 2, {kRed, kRed, kGreen, kRed}));
        font.GetData().defaultMaterial = &material;

        auto& text = engine.Spawn<GUIText>();
        text.FindComponent<Transform>()->SetPosition({0.5f, 0.5f, 0});
        text.GetSettings().font = &font;
        text.GetSettings().text = string;
        return text;
    }

    /// The smallest rectangle around the pixels of a colour.
    Rectf FindPixels(ColorRGBA32 color) {
        // Black is the background and is left out even where the tolerance would let it match. The
        // box holds the first and the last pixel, hence the + 1: columns 240 to 249 are 10 wide.
        // Without a match the result is an empty rectangle.
        const std::vector<ColorRGBA32> pixels = ReadTarget();
        const auto matcher = IsColor(color);
        MinMaxBox box;
        for (int i = 0; i < kWidth * kHeight; ++i) {
            if (pixels[i] != kBlack && matcher.Matches(pixels[i])) box.Encapsulate(Vector3f(i % kWidth, i / kWidth, 0));
        }
        if (box.IsEmpty()) return {};
        return {box.m_Min.x, box.m_Min.y, box.m_Max.x - box.m_Min.x + 1, box.m_Max.y - box.m_Min.y + 1};
    }

    Camera& camera = AddCamera(engine, Orthographic());
};

/// Three pixels to each that the engine counts, with white things 8 wide.
class GUIOnASharpScreen : public RenderFixture {
protected:
    GUIOnASharpScreen() : RenderFixture(64, 64, UseGUIElementClasses) {
        for (const char* name : {"", "Clip", "ClipText"})
            LoadBuiltinShader(std::string("Internal-GUITexture") + name + ".shader");
        graphics.Reformat(GL_RGBA8_OES, 3);
        // The engine goes on counting 64 by 64, although the target now has three times as many
        // pixels each way.
        GetScreenManager().SetScreenSize(64, 64);
        AddComponent<GUILayer>(*AddCamera(engine, Orthographic()).GetGameObject());

        Font& font = CreateTestFont();
        font.GetData().texture = &white;
        font.GetData().defaultMaterial = &CreateMaterial("Cull Off Color (1, 1, 1)");
        text.GetSettings().font = &font;
        text.GetSettings().text = "a";
        picture.SetTexture(&white);
        picture.FindComponent<Transform>()->SetLocalScale(Vector3f::kZero);
        // White throughout, so that brightness in the tests means coverage and nothing else.
        GetGUIDrawState() = {ColorRGBAf::kWhite, ColorRGBAf::kWhite, ColorRGBAf::kWhite};
        box.off.normal.background = &white;
        label.off.normal.textColor = ColorRGBAf::kWhite;
        label.font = &font;
        label.alignment = TextAnchor::kUpperCenter;
    }

    Texture2D& white = CreateTexture(1, 1, {kWhite});
    Texture2D& icon = CreateTexture(8, 8, std::vector(64, kWhite));
    GUITexture& picture = engine.Spawn<GUITexture>();
    GUIText& text = engine.Spawn<GUIText>();
    GUIStyle box, label;
};

TEST_F(GUIElements, APictureCoversExactlyTheRectangleThatCanBeHit) {
    GUITexture& picture = AddPicture(CreateTexture(1, 1, {kRed}), {});
    // Three spellings of one rectangle: a negative width or height runs back from the opposite
    // edge. The lower edges belong to it, while the upper ones, 176 + 128 = 304 and 96 + 128 =
    // 224, do not.
    for (const Rectf& inset : {Rectf{-64, -64, 128, 128}, {64, -64, -128, 128}, {-64, 64, 128, -128}}) {
        picture.SetPixelInset(inset);
        engine.RunFrames();
        EXPECT_EQ(FindPixels(kRed), (Rectf{176, 96, 128, 128}));
        EXPECT_TRUE(picture.HitTest({176, 96}, nullptr));
        EXPECT_FALSE(picture.HitTest({304, 100}, nullptr));
        EXPECT_FALSE(picture.HitTest({200, 224}, nullptr));
    }

    picture.SetPixelInset({10.5f, 0, 20.2f, 0});
    auto& panel = engine.Spawn<Transform>();
    panel.SetLocalScale({1, 0.5f, 1});
    picture.FindComponent<Transform>()->SetParent(&panel);
    picture.FindComponent<Transform>()->SetLocalScale({0.1f, 1, 1});
    picture.SetColor({0.25f, 0.5f, 0.5f, 0.5f});
    engine.RunFrames();
    // The scale adds to the inset: 0.1 * 480 + 20.2 is 68 wide, and 0.5 * 320 is 160 high, halved
    // by the parent. The left edge is 240 + 10.5 - 24 = 226.5, whose first pixel is 227. A tint of
    // 0.5 is neutral, so 0.25 halves red to 128.
    EXPECT_EQ(FindPixels({128, 0, 0, 255}), (Rectf{227, 80, 68, 160}));
}

TEST_F(GUIElements, APictureOfAnySizeIsShownTexelForTexel) {
    constexpr ColorRGBA32 kDusk = {40, 60, 90, 255};  // Would get lighter, if the picture were tinted.
    std::vector<ColorRGBA32> texels;
    for (int i = 0; i < 100 * 50; ++i) texels.push_back(i % 3 == 0 ? kRed : i % 7 == 0 ? kGreen : kDusk);
    Texture2D& texture = CreateTexture(100, 50, texels);
    // With bilinear filtering, a shift by part of a texel or a resampled copy would mix
    // neighbours. As 100 by 50 is no power of two, this also excludes the stretched copy.
    texture.SetFilterMode(FilterMode::kBilinear);
    AddPicture(texture, {0, 0, 100, 50});
    engine.RunFrames();

    const std::vector<ColorRGBA32> pixels = ReadTarget();
    for (int i = 0; i < 100 * 50; ++i) {
        ASSERT_THAT(pixels[(160 + i / 100) * kWidth + 240 + i % 100], IsColor(texels[i], 3)) << i;
    }
}

TEST_F(GUIElements, BordersKeepTheirSizeWhicheverWayYRuns) {
    std::vector<ColorRGBA32> texels(64 * 64, kBlue);
    // Paints the top left corner, 10 by 6 texels, which is exactly where the left and top borders
    // meet.
    for (int i = 0; i < 10 * 6; ++i) texels[(58 + i / 10) * 64 + i % 10] = kRed;
    Texture2D& texture = CreateTexture(64, 64, texels);
    const GUIBorders borders = {.left = 10, .right = 3, .top = 6, .bottom = 20};
    GUITexture& picture = AddPicture(texture, {0, 0, 200, 100});
    picture.SetBorders(borders);
    engine.RunFrames();
    // The picture's top is at 160 + 100 = 260, so the corner starts 6 below it, unstretched
    // although the picture is larger than its texture.
    EXPECT_EQ(FindPixels(kRed), (Rectf{240, 254, 10, 6}));

    picture.SetPixelInset({0, 0, 4, 13});
    engine.RunFrames();
    // Left and right want 10 + 3 = 13 pixels but get 4, so the left one shrinks to 10 * 4 / 13,
    // about 3.
    EXPECT_EQ(FindPixels(kRed).GetXMax(), 243) << "a picture that is too small for its borders squeezes them";
    EXPECT_EQ(FindPixels(kBlue).x, 240);

    picture.SetEnabled(false);
    engine.RunFrames();
    // Now y runs down from the top. The rectangle starts at 30, which is 290 from below, and the
    // red corner must still be at its upper end.
    LoadPixelMatrix({0, kHeight, kWidth, -kHeight});
    DrawGUITexture({{20, 30, 200, 100}, &texture, GUITexture::kNeutralColor.ToColorRGBA32(), borders});
    EXPECT_EQ(FindPixels(kRed), (Rectf{20, 284, 10, 6}));

    DrawGUITexture({{}, nullptr, kWhite});
    EXPECT_TRUE(engine.log.Contains("DrawGUITexture: texture is null"));
}

TEST_F(GUIElements, TheHighestVisibleElementIsOnTop) {
    const Rectf inset = {-4, -4, 8, 8};
    GUITexture& middle = AddPicture(CreateTexture(1, 1, {kGreen}), inset, 1);
    GUITexture& top = AddPicture(CreateTexture(1, 1, {kBlue}), inset, 2);
    AddPicture(CreateTexture(1, 1, {kRed}), inset, 0);
    EXPECT_THAT(RenderCentre(), IsColor(kBlue));
    auto& panel = engine.Spawn<Transform>();
    panel.SetPosition({0, 0, -9});
    // Keeping the local pose leaves the element's own z at 2, though its position in the world is
    // now lowest.
    top.FindComponent<Transform>()->SetParent(&panel, Transform::Keep::kLocalPose);
    EXPECT_THAT(RenderCentre(), IsColor(kBlue)) << "its parent's z is no matter";

    Camera::Settings settings = Orthographic();
    // The mask keeps layer 0 alone, so moving the top picture to layer 8 hides it.
    settings.cullingMask = {1};
    camera.SetSettings(settings);
    top.GetGameObject()->SetLayer(8);
    EXPECT_THAT(RenderCentre(), IsColor(kGreen));
    // With a camera given, the hit test asks only for the place and not whether that camera shows
    // the layer.
    EXPECT_TRUE(top.HitTest({240, 160}, &camera));

    DestroyObjectWithChecks(middle.GetGameObject());
    EXPECT_THAT(RenderCentre(), IsColor(kRed));
    camera.FindComponent<GUILayer>()->SetEnabled(false);
    EXPECT_THAT(RenderCentre(), IsColor(kBlack));
}

TEST_F(GUIElements, AHeightThatIsNoNumberCountsAsZero) {
    const Rectf inset = {-4, -4, 8, 8};
    AddPicture(CreateTexture(1, 1, {kBlue}), inset, 2);
    // A NaN compares false with everything, which would break the ordering that a sort relies on.
    // It is added between the other two so that both have to be compared with it.
    AddPicture(CreateTexture(1, 1, {kRed}), inset, std::nanf(""));
    AddPicture(CreateTexture(1, 1, {kGreen}), inset, 1);
    EXPECT_THAT(RenderCentre(), IsColor(kBlue));
}

TEST_F(GUIElements, OfEqualHeightTheNewestIsOnTop) {
    const auto add = [&](InstanceID id, ColorRGBA32 color) {
        // Built by hand because the instance id has to be chosen, and the id decides between equal
        // heights.
        auto& picture = *static_cast<GUITexture*>(Object::CreateObjectOfClass(GUITexture::kClassID, id));
        picture.Reset();
        picture.SetTexture(&CreateTexture(1, 1, {color}));
        picture.SetPixelInset({-4, -4, 8, 8});
        GameObject& owner = engine.CreateGameObject();
        owner.FindComponent<Transform>()->SetLocalTRS({0.5f, 0.5f, 0}, {}, {0, 0, 1});
        owner.AddComponentInternal(picture);
    };
    constexpr InstanceID kMadeInPlay = 0;
    // The higher id is created first, so creation order alone would put red on top.
    add(1'000'004, kGreen);
    add(1'000'002, kRed);
    EXPECT_THAT(RenderCentre(), IsColor(kGreen)) << "a level's, in its order";
    // An id of 0 lets the engine assign one. Such elements lie above those of the level, and the
    // later one above the earlier.
    add(kMadeInPlay, kBlue);
    EXPECT_THAT(RenderCentre(), IsColor(kBlue));
    add(kMadeInPlay, kRed);
    EXPECT_THAT(RenderCentre(), IsColor(kRed));
}

TEST_F(GUIElements, AButtonOfASplitScreenIsHitWhereItsPlayerSeesIt) {
    const auto place = [&](Camera& view, const Rectf& viewport, int layer) {
        Camera::Settings settings = Orthographic();
        settings.viewport = viewport;
        settings.cullingMask = {1u << layer};
        view.SetSettings(settings);
    };
    Camera& second = AddCamera(engine, Orthographic());
    AddComponent<GUILayer>(*second.GetGameObject());
    // The first camera has the upper left quarter, with its middle at (120, 240), the second the
    // lower right one, around (360, 80). Each sees a single layer.
    place(camera, {0, 0.5f, 0.5f, 0.5f}, 8);
    place(second, {0.5f, 0, 0.5f, 0.5f}, 9);

    GUITexture& button = AddPicture(CreateTexture(1, 1, {kBlue}), {-20, -10, 40, 20}, -1);
    GUIText& text = AddText("ab");
    // Without a camera argument, the hit test has to find the view that shows the element's layer,
    // so moving the layer moves the place that can be hit.
    for (const auto& [layer, x, y] : {std::tuple{8, 120, 240}, {9, 360, 80}}) {
        button.GetGameObject()->SetLayer(layer);
        text.GetGameObject()->SetLayer(layer);
        engine.RunFrames();
        EXPECT_EQ(FindPixels(kBlue), Rectf(x - 20, y - 10, 40, 20));
        EXPECT_EQ(FindPixels(kGreen).x, x + 1);
        const Vector2f inside = {x + 5.0f, y - 5.0f};
        for (GUIElement* element : {static_cast<GUIElement*>(&button), static_cast<GUIElement*>(&text)}) {
            EXPECT_TRUE(element->HitTest(inside, nullptr)) << layer;
            // Mirrored through the middle of the window, the point has the matching place in the
            // other quarter.
            EXPECT_FALSE(element->HitTest({480 - inside.x, 320 - inside.y}, nullptr)) << "the other player's view";
            EXPECT_FALSE(element->HitTest({245, 155}, nullptr)) << "the middle of the window";
        }
    }
    // Layer 9 is left with a camera whose GUI is off, layer 10 with no camera at all; both count
    // as unseen.
    second.FindComponent<GUILayer>()->SetEnabled(false);
    for (const int layer : {9, 10}) {
        button.GetGameObject()->SetLayer(layer);
        EXPECT_TRUE(button.HitTest({240, 160}, nullptr)) << "nobody sees it, so it has the whole window";
    }
}

TEST_F(GUIElements, PixelCorrectTextLiesInItsRectangleAtEveryAnchor) {
    GUIText& text = AddText("ab");
    text.GetSettings().pixelOffset = {7.4f, 3};
    for (int anchor = 0; anchor < 9; ++anchor) {
        text.GetSettings().anchor = static_cast<TextAnchor>(anchor);
        engine.RunFrames();
        const Rectf rect = text.GetScreenRect(nullptr);
        // The anchor's remainder by 3 is the column and its quotient the row. The text is 20 by
        // 12, so each column moves it left by 10 and each row up by 6. Anchor 0 hangs below the
        // point: 160 + 3 - 12 = 151, and 247.4 is rounded to 247.
        EXPECT_EQ(rect, Rectf(247 - anchor % 3 * 10, 151 + anchor / 3 * 6, 20, 12)) << anchor;
        EXPECT_EQ(FindPixels(kRed), (Rectf{rect.x + 1, rect.y + 4, 18, 8})) << anchor;
        EXPECT_EQ(FindPixels(kGreen), (Rectf{rect.x + 1, rect.y + 8, 14, 4})) << anchor;
    }
    text.GetSettings().text = "a\nb";
    text.GetSettings().lineSpacing = 2;
    EXPECT_EQ(text.GetScreenRect(nullptr).height, 48) << "two lines, each twice as high";

    text.GetSettings().text = "ab\nb";
    text.GetSettings().alignment = TextAlignment::kRight;
    engine.RunFrames();
    const Rectf letters = FindPixels(kRed);
    // The lower line is the shorter one. Aligned to the left, it would leave this bottom right
    // corner black.
    EXPECT_THAT(Pixel(static_cast<int>(letters.GetXMax()) - 1, static_cast<int>(letters.y)), IsColor(kRed));
}

TEST_F(GUIElements, OtherTextIsSizedByTheViewport) {
    GUIText& text = AddText("a");
    text.GetSettings().pixelCorrect = false;
    text.GetSettings().pixelOffset = {10, 6};
    text.FindComponent<Transform>()->SetLocalScale({5, 5, 1});
    engine.RunFrames();
    // The numbers fit a letter unit of 5 * 480 / 200 = 12 by 5 * 320 / 200 = 8 pixels, so the 8 by
    // 8 square becomes 96 by 64. The offset stays in plain pixels: 240 + 10 + 12 = 262.
    EXPECT_EQ(FindPixels(kRed), (Rectf{262, 102, 96, 64}));
    EXPECT_NEAR(text.GetScreenRect(nullptr).y, 70, 1e-3f);
    EXPECT_NEAR(text.GetScreenRect(nullptr).GetXMax(), 370, 1e-3f);

    text.GetSettings().text = "a\ta";
    // A letter advances by 10 * 12 = 120. The second one starts at the tab stop, two letters in,
    // and ends at three; with the doubled tab it starts at four and ends at five.
    EXPECT_NEAR(text.GetScreenRect(nullptr).width, 3 * 120, 1e-3f) << "tabs are two letters apart";
    text.GetSettings().tabSize *= 2;
    EXPECT_NEAR(text.GetScreenRect(nullptr).width, 5 * 120, 1e-3f);
}

// A name over a head would tremble in a large window, and credits would go by jerks.
TEST_F(GUIOnASharpScreen, AnElementThatMovesSlowlyGoesByTheFinePixels) {
    GUIClip clip;
    GUIPointer pointer;
    constexpr InputEvent::Type kRepaint = InputEvent::Type::kRepaint;
    // At 10 and a third, an 8 wide thing loses a third of pixel 10 and gains a third of pixel 18.
    // Each third is worth 255 / 3 = 85, so rounding to whole counted pixels would show as 0 or 255
    // at once.
    for (const int third : {0, 1, 2, 3}) {
        const float x = 10 + static_cast<float>(third) / 3;
        picture.SetPixelInset({x, 0, 8, 8});
        // One less, because a letter's square starts one pixel after its origin.
        text.GetSettings().pixelOffset = {x - 1, 20};
        engine.RunFrames();

        clip.Begin(pointer, kRepaint);
        box.Draw({x, 0, 8, 8}, {}, {});
        // Centring shares out 12.4 - 10 = 2.4, so the text would start 1.2 in, which is no whole
        // third. It must still settle on a fine pixel.
        label.Draw({x - 2, 12, 12.4f, 12}, {.text = u"a"}, {});
        label.Draw({x, 34, 8, 8}, {.image = &icon}, {});
        // The group moves and the box stays at its origin, so the clip has to keep the fraction
        // too.
        clip.Push(pointer, kRepaint, {x, 24, 8, 8}, {});
        box.Draw({0, 0, 8, 8}, {}, {});
        clip.Pop(pointer, kRepaint);
        clip.End(kRepaint);
        // Rows are read from the bottom. The styles count y from the top, so the box at 0 to 8 has
        // its middle in row 60.
        for (const auto& [thing, row] : std::map<std::string, int>{
                 {"picture", 4}, {"text", 16}, {"box", 60}, {"label", 48}, {"icon", 26}, {"box in a group", 36}}) {
            EXPECT_NEAR(Pixel(10, row).r, 85 * (3 - third), 1) << thing;
            EXPECT_NEAR(Pixel(18, row).r, 85 * third, 1) << thing;
        }
    }
}

TEST_F(GUIElements, TextWithoutAFontUsesTheBuiltInOne) {
    GUIText& text = AddText("a");
    // Keeps the test font for later, when it is supplied as the built-in one.
    const PPtr<Font> font = std::exchange(text.GetSettings().font, nullptr);
    // Until that resource exists, the text has no size, and the failure is logged rather than
    // fatal.
    EXPECT_EQ(text.GetScreenRect(nullptr), Rectf{});
    EXPECT_TRUE(engine.log.Contains("Couldn't load default font!"));

    ProvideBuiltinResource("Arial.ttf", *font.Dereference());
    engine.RunFrames();
    EXPECT_EQ(FindPixels(kRed), (Rectf{241, 152, 8, 8}));
}

}  // namespace
}  // namespace vexil
