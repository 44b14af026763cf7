/*
 * Gives graphics tests a screen to draw on, helpers that build shaders, materials and textures,
 * and ways to read the result back. The constructor brings up the graphics, then the engine with
 * its classes, then the built-in textures. A test typically makes a material, draws a quad with
 * its channel bindings and compares pixels through IsColor. The destructor checks for GL errors
 * and may save the last picture.
 */
#include "tests/support/GraphicsFixture.h"

#include "base/FileSystem.h"
#include "base/text/PathNames.h"
#include "engine/assets/BuiltinResources.h"
#include "engine/graphics/GraphicsClasses.h"
#include "engine/graphics/device/DynamicVBO.h"
#include "engine/graphics/image/ImagePNG.h"
#include "engine/graphics/shader/ScriptMapper.h"
#include "engine/graphics/texture/BuiltinTextures.h"
#include "engine/graphics/texture/RenderTexture.h"
#include "platform/GL.h"

namespace vexil {

// The unary plus turns the bytes into integers; a stream would print them as characters.
void PrintTo(const ColorRGBA32& color, std::ostream* out) {
    *out << '(' << +color.r << ", " << +color.g << ", " << +color.b << ", " << +color.a << ')';
}

namespace {

MATCHER_P2(IsColorWithin, expected, tolerance,
           "is within " + std::to_string(tolerance) + " of " + testing::PrintToString(expected)) {
    // The channel that is furthest off decides. Expected 100 and found 97 differ by 3, which fails
    // at a tolerance of 2.
    return std::max({std::abs(arg.r - expected.r), std::abs(arg.g - expected.g), std::abs(arg.b - expected.b),
                     std::abs(arg.a - expected.a)}) <= tolerance;
}

}  // namespace

testing::Matcher<ColorRGBA32> IsColor(ColorRGBA32 expected, int tolerance) {
    return IsColorWithin(expected, tolerance);
}

// The members are built in the order of their declaration, so the graphics exist before the
// engine. An empty `useClasses` is skipped.
GraphicsFixture::GraphicsFixture(int width, int height, const std::function<void()>& useClasses)
    : graphics(width, height), engine([&] {
          UseGraphicsClasses();
          if (useClasses) useClasses();
      }) {
    InitializeBuiltinTextures();
    device.InvalidateState();
}

GraphicsFixture::~GraphicsFixture() {
    CleanupBuiltinResources();
    // Returns to the screen, so that a render texture left active by the test does not end up in
    // the picture.
    RenderTexture::SetActive(nullptr);
    // Checked before the picture is read, so that saving it cannot add an error to the test's own.
    EXPECT_EQ(gl.GetError(), GLenum{GL_NO_ERROR});

    if (const char* folder = std::getenv("VEXIL_TEST_PICTURES")) {
        std::vector<ColorRGBA32> pixels = ReadTarget();
        ImageBuffer picture(graphics.GetWidth(), graphics.GetHeight(), TextureFormat::kRGB24);
        // The copy to RGB24 drops alpha, so the saved picture is opaque whatever the test wrote
        // there.
        BlitImage(picture, {graphics.GetWidth(), graphics.GetHeight(), TextureFormat::kRGBA32, &pixels[0].r},
                  ScaleMode::kNone);
        const std::string name = testing::UnitTest::GetInstance()->current_test_info()->name();
        SaveImagePNG(picture, AppendPathName(folder, name + ".png"));
    }
}

Shader& GraphicsFixture::CreateShader(std::string_view text) {
    Shader& shader = CreateObject<Shader>();
    shader.SetScriptText(text);
    // The text has to be set before this, because the name comes out of it.
    GetScriptMapper()->AddShader(&shader, shader.GetName());
    return shader;
}

Shader& GraphicsFixture::LoadBuiltinShader(const std::string& fileName) {
    std::string text;
    // A missing file fails the test but does not stop it; the rest runs with the text as it is.
    EXPECT_TRUE(ReadStringFromFile(text, AppendPathName(VEXIL_BUILTIN_SHADERS, fileName))) << fileName;
    Shader& shader = CreateShader(text);
    ProvideBuiltinResource(fileName, shader);
    return shader;
}

// The pass "Color (1,0,0,1)" becomes Shader "Test" { Properties {} SubShader { Pass {Color
// (1,0,0,1)} } }. The shaders made here share the name "Test".
Material& GraphicsFixture::CreateMaterial(std::string_view pass, std::string_view properties) {
    Shader& shader = CreateShader("Shader \"Test\" { Properties {" + std::string(properties) + "} SubShader { Pass {" +
                                  std::string(pass) + "} } }");
    EXPECT_TRUE(shader.IsSupported()) << pass;
    return Material::CreateMaterial(shader);
}

Texture2D& GraphicsFixture::CreateTexture(int width, int height, const std::vector<ColorRGBA32>& pixels) {
    Texture2D& texture = CreateObject<Texture2D>();
    texture.InitTexture(width, height, TextureFormat::kRGBA32);
    // The texture's size decides how much is copied, so `pixels` must hold at least that: four
    // colours for 2 x 2.
    std::memcpy(texture.GetImageData().data(), pixels.data(), texture.GetImageData().size());
    texture.GetSettings().m_FilterMode = FilterMode::kPoint;
    texture.UpdateImageData();
    return texture;
}

void GraphicsFixture::DrawQuad(const ChannelAssigns& bindings, const Rectf& rect, float z, ColorRGBA32 color) {
    // The fields must lie in the order and size of the channels requested below, since the buffer
    // is written as raw vertices.
    struct Vertex {
        Vector3f position, normal;
        ColorRGBA32 color;
        Vector2f uv;
    };
    DynamicVBO& buffer = device.GetDynamicVBO();
    Vertex* vertex = buffer.GetChunk(ColoredVertex::kChannels | ChannelBit(kChannelNormal), 4, 0, ChunkMode::kQuads)
                         .GetVertices<Vertex>();
    // From the lower left clockwise. With the default rectangle, uv (1, 1) lands at -1 + 1 * 2 = 1
    // on both axes.
    for (const Vector2f uv : {Vector2f{0, 0}, {0, 1}, {1, 1}, {1, 0}}) {
        *vertex++ = {{rect.x + uv.x * rect.width, rect.y + uv.y * rect.height, z}, Vector3f::kZAxis, color, uv};
    }
    buffer.ReleaseChunk(4);
    buffer.DrawChunk(bindings, 2);
}

ColorRGBA32 GraphicsFixture::Pixel(int x, int y) {
    ColorRGBA32 pixel;
    device.ReadPixels({x, y, 1, 1}, reinterpret_cast<uint8_t*>(&pixel));
    return pixel;
}

ColorRGBA32 GraphicsFixture::CentrePixel() {
    // Integer halves: on a 64 x 64 target this is (32, 32), the upper right of the four middle
    // pixels.
    return Pixel(device.GetTargetRect().width / 2, device.GetTargetRect().height / 2);
}

std::vector<ColorRGBA32> GraphicsFixture::ReadTarget() {
    const PixelRect rect = device.GetTargetRect();
    // Pixel (x, y) is at y * width + x: with a width of 64, (3, 2) is element 131.
    std::vector<ColorRGBA32> pixels(static_cast<size_t>(rect.width) * rect.height);
    device.ReadPixels(rect, reinterpret_cast<uint8_t*>(pixels.data()));
    return pixels;
}

}  // namespace vexil
