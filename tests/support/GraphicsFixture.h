#pragma once

#include <gmock/gmock.h>

#include "base/math/Rect.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/texture/Texture2D.h"
#include "tests/support/OffscreenGraphics.h"
#include "tests/support/TestEngine.h"

namespace vexil {

inline constexpr ColorRGBA32 kRed = {255, 0, 0, 255};
inline constexpr ColorRGBA32 kGreen = {0, 255, 0, 255};
inline constexpr ColorRGBA32 kBlue = {0, 0, 255, 255};
inline constexpr ColorRGBA32 kBlack = {0, 0, 0, 255};
inline constexpr ColorRGBA32 kWhite = ColorRGBA32::kWhite;
inline constexpr ColorRGBA32 kMagenta = {255, 0, 255, 255};

void PrintTo(const ColorRGBA32& color, std::ostream* out);

/// Matches a pixel within `tolerance` steps of a colour, in all four channels.
testing::Matcher<ColorRGBA32> IsColor(ColorRGBA32 expected, int tolerance = 2);
inline testing::Matcher<ColorRGBA32> IsColor(const ColorRGBAf& expected, int tolerance = 2) {
    return IsColor(expected.ToColorRGBA32(), tolerance);
}

/// A test engine with the graphics classes, the built-in textures and a black screen to draw on. A GL error fails the
/// test. With VEXIL_TEST_PICTURES set to a folder, each test leaves its last picture there.
class GraphicsFixture : public testing::Test {
protected:
    explicit GraphicsFixture(int width = 64, int height = 64, const std::function<void()>& useClasses = {});
    ~GraphicsFixture() override;

    /// A shader that can also be found by its name.
    Shader& CreateShader(std::string_view text);
    /// Makes a shader of resources/shaders available as the built-in resource of that name.
    Shader& LoadBuiltinShader(const std::string& fileName);
    /// A material of one pass; the arguments are the insides of the Pass and Properties blocks.
    Material& CreateMaterial(std::string_view pass, std::string_view properties = "");
    /// An uploaded, point-filtered RGBA32 texture; the pixels come bottom row first.
    Texture2D& CreateTexture(int width, int height, const std::vector<ColorRGBA32>& pixels);

    /// A front-facing quad whose texture coordinates run from 0 to 1, with the normal (0, 0, 1). While all matrices
    /// are the identity, the default rectangle fills the viewport.
    void DrawQuad(const ChannelAssigns& bindings, const Rectf& rect = {-1, -1, 2, 2}, float z = 0,
                  ColorRGBA32 color = kWhite);

    /// Of the current target, counted from the bottom left of the upright surface.
    ColorRGBA32 Pixel(int x, int y);
    ColorRGBA32 CentrePixel();
    /// The whole current target, bottom row first.
    std::vector<ColorRGBA32> ReadTarget();

    OffscreenGraphics graphics;
    TestEngine engine;
    GfxDevice& device = GetGfxDevice();
};

}  // namespace vexil
