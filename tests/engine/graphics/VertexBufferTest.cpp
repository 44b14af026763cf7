/*
 * Sends the same small triangle to the device by every route there is here, namely immediate mode,
 * a dynamic chunk and vertex buffers, and expects the same picture from each. A test first sets a
 * material pass, because SetPass yields the channel bindings that the buffer draws take. Where
 * pixels would not tell, it compares frame statistics or recorded GL calls instead.
 * DescribeTriangle supplies the shared vertex data.
 */
#include "engine/graphics/device/DynamicVBO.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/graphics/device/VBO.h"
#include "platform/GL.h"
#include "tests/engine/graphics/GLRecorder.h"
#include "tests/support/GraphicsFixture.h"

namespace vexil {
namespace {

constexpr ColoredVertex kTriangle[] = {
    {{-0.9f, -0.9f, 0}, kRed, {0, 0}}, {{0, 0.9f, 0}, kGreen, {0.5f, 1}}, {{0.9f, -0.7f, 0}, kWhite, {1, 0}}};
// The extra leading zero makes an ignored start offset visible: reading 0, 0, 1 would give a
// triangle without area and an empty picture.
constexpr uint16_t kIndices[] = {0, 0, 1, 2};
constexpr uint32_t kWideIndices[] = {0, 1, 2};
constexpr IndexRun kOneTriangle = {3, false, 1, 3};

VertexStreamData DescribeTriangle() {
    VertexStreamData data{.indices = kIndices, .vertexCount = 3, .indexCount = 4};
    // The last channel, the tangents, merely borrows the positions' memory, since the tests need
    // it to be present but not meaningful. The pointers lead into constant arrays, so the
    // description may outlive this call.
    data.channels = {&kTriangle[0].position, nullptr, &kTriangle[0].color,
                     &kTriangle[0].uv,       nullptr, &kTriangle[0].position};
    data.strides.fill(sizeof(ColoredVertex));
    return data;
}

class VertexBuffers : public GraphicsFixture {
protected:
    std::vector<ColorRGBA32> Picture(const std::function<void()>& draw) {
        // Clearing first keeps one route's picture from passing for the next one's.
        device.Clear(kClearAll, ColorRGBAf::kBlack);
        draw();
        return ReadTarget();
    }
};

TEST(VertexChannels, PackingLeavesNoGapWhateverTheSourcesStrides) {
    const VertexStreamData source = DescribeTriangle();
    // The tangents are read with the stride of a whole ColoredVertex, yet they may take only their
    // own 16 bytes once packed.
    constexpr size_t kTangentSize = 16, kPackedSize = sizeof(ColoredVertex) + kTangentSize;
    EXPECT_EQ(GetVertexChannelsByteSize(source), 3 * kPackedSize);
}

TEST_F(VertexBuffers, EveryRouteDrawsTheSamePicture) {
    // The material uses position, colour and texture coordinate together, so a route that loses
    // one of them changes the picture.
    const ChannelAssigns& bindings =
        *CreateMaterial("ColorMaterial AmbientAndDiffuse SetTexture [grayscaleRamp] { combine texture * primary }")
             .SetPass(0);
    const auto immediate = Picture([&] {
        device.ImmediateBegin(Topology::kTriangles);
        for (const auto& [position, color, uv] : kTriangle) {
            device.ImmediateColor(ColorRGBAf::FromColorRGBA32(color));
            device.ImmediateTexCoordAll(uv.x, uv.y);
            device.ImmediateVertex(position.x, position.y, position.z);
        }
        device.ImmediateEnd();
    });
    // Guards the comparisons below, which would also hold if every route drew nothing.
    ASSERT_GT(CentrePixel().g, 60);

    EXPECT_TRUE(immediate == Picture([&] {
                    const DynamicVBO::Chunk chunk =
                        device.GetDynamicVBO().GetChunk(ColoredVertex::kChannels, 3, 3, ChunkMode::kIndexedTriangles);
                    std::ranges::copy(kTriangle, chunk.GetVertices<ColoredVertex>());
                    std::copy_n(kIndices + 1, 3, chunk.indices);
                    // The chunk is filled, then released with the counts really used, and only
                    // then drawn.
                    device.GetDynamicVBO().ReleaseChunk(3, 3);
                    device.GetDynamicVBO().DrawChunk(bindings, 1);
                }));

    for (const VBO::Mode mode : {VBO::Mode::kStatic, VBO::Mode::kStreaming}) {
        VBO buffer(mode);
        buffer.UpdateVertexData(DescribeTriangle());
        EXPECT_EQ(buffer.GetVertexData().size(), sizeof kTriangle) << "the tangents stay out";
        buffer.UpdateIndexData(DescribeTriangle());
        // The byte offset of one index skips the leading zero. The wide indices below have none
        // and start at 0.
        EXPECT_TRUE(immediate == Picture([&] { buffer.DrawIndexed(bindings, sizeof(uint16_t), kOneTriangle); }));
        buffer.UpdateIndexData({.indices = kWideIndices, .indexSize = 4});
        EXPECT_TRUE(immediate == Picture([&] { buffer.DrawIndexed(bindings, 0, kOneTriangle); }));
    }
}

// Mesa has no working vertex array objects in OpenGL ES 1.1, so here they are only counted.
TEST_F(VertexBuffers, AnArrayObjectIsSetUpOnceForEachLayout) {
    // Static because the replaced GL entries are plain function pointers, whose lambdas cannot
    // capture. It is reset for the case that the test runs again in one process.
    static int live;
    live = 0;
    gGraphicsCaps.hasVertexArrayObjects = true;
    gl.GenVertexArrays = [](GLsizei, GLuint* name) { *name = ++live; };
    gl.DeleteVertexArrays = [](GLsizei, const GLuint*) { --live; };
    gl.BindVertexArray = [](GLuint) {};

    const ChannelAssigns& bindings = *CreateMaterial("ColorMaterial AmbientAndDiffuse").SetPass(0);
    VBO buffer;
    buffer.UpdateVertexData(DescribeTriangle());
    const GLRecorder recorder;
    for (int draw = 0; draw < 3; ++draw) buffer.DrawWithIndices(bindings, kIndices + 1, kOneTriangle);
    // Two calls for three draws: position and colour are enabled once, in the first draw, and the
    // array object remembers them.
    EXPECT_THAT(recorder.GetCalls(), testing::ElementsAre("glEnableClientState", "glEnableClientState"));
    EXPECT_EQ(live, 1);

    // Mapping the streams makes the recorded layout stale, so the array object has to go.
    buffer.MapVertexStreams(ChannelBit(kChannelPosition), 3);
    EXPECT_EQ(live, 0);
}

TEST_F(VertexBuffers, AnInputWhoseChannelIsMissingGetsItsDefault) {
    Material& material = CreateMaterial(
        "Color (0, 0, 1) BindChannels { Bind \"vertex\", vertex Bind \"color\", color Bind \"texcoord1\", texcoord0 "
        "Bind \"tangent\", texcoord1 }"
        "SetTexture [white] { combine texture * primary } SetTexture [white] { combine previous * texture }");
    VertexStreamData data = DescribeTriangle();
    // Without this channel the colour must come from the material's Color, which is blue.
    data.channels[kChannelColor] = nullptr;
    VBO buffer;
    buffer.UpdateVertexData(data);

    // The quad is red, so a colour array that stayed in use would show.
    DrawQuad(*material.SetPass(0), {}, 0, kRed);  // Leaves a colour array enabled.
    buffer.DrawWithIndices(*material.SetPass(0), kIndices + 1, kOneTriangle);
    EXPECT_THAT(CentrePixel(), IsColor(kBlue));
}

TEST_F(VertexBuffers, ALongImmediateStripHasNoGapWhereItIsCut) {
    CreateMaterial("Color (1, 1, 1)").SetPass(0);
    device.ImmediateBegin(Topology::kTriangleStrip);
    for (int column = 0; column < 150; ++column) {
        // The cut falls between columns 125 and 126, which span the whole screen.
        const float x = static_cast<float>(2 * column - 251);
        device.ImmediateVertex(x, -1, 0);
        device.ImmediateVertex(x, 1, 0);
    }
    device.ImmediateEnd();
    EXPECT_THAT(ReadTarget(), testing::Each(kWhite));
    EXPECT_EQ(device.GetFrameStats().draws.calls, 2);
    // A strip of 300 vertices has 298 triangles. Cut after 252, the first part has 250; the second
    // repeats two vertices and adds 48. Without the repeat, the two triangles across the cut would
    // be missing.
    EXPECT_EQ(device.GetFrameStats().draws.triangles, 298);
}

TEST_F(VertexBuffers, ALongImmediateListOfQuadsIsCutBetweenTwoOfThem) {
    const FrameStats::Geometry& drawn = device.GetFrameStats().draws;
    device.ImmediateBegin(Topology::kQuads);
    for (int vertex = 0; vertex < 300; ++vertex) device.ImmediateVertex(0, 0, 0);
    // 252 is 63 whole quads, sent as soon as the buffer is full and before ImmediateEnd. The other
    // 48 vertices follow at the end. The reference reads the running statistics.
    EXPECT_EQ(drawn.vertices, 252);
    device.ImmediateEnd();
    EXPECT_EQ(std::pair(drawn.calls, drawn.vertices), std::pair(2, 300));
}

TEST(ChannelAssigns, KnowsWhetherAllItsBindingsAreDefault) {
    ChannelAssigns bindings;
    bindings.Bind(GetShaderChannelFromName("texcoord"), TexCoordTarget(0));
    EXPECT_TRUE(bindings.IsDefault());
    // Texture coordinate 0 on any target but 0 is no default; removing that binding restores the
    // state.
    bindings.Bind(kChannelTexCoord0, TexCoordTarget(1));
    EXPECT_FALSE(bindings.IsDefault());
    bindings.Unbind(TexCoordTarget(1));
    EXPECT_TRUE(bindings.IsDefault());
}

}  // namespace
}  // namespace vexil
