/*
 * Edits a four-vertex mesh through its public calls and checks that its indices, channels, skin
 * tables, vertex buffer and collision data stay in step. Setters validate first and change nothing
 * on a refusal; successful edits make derived data stale, to be rebuilt when next asked for. The
 * tests observe such rebuilds from outside, by counting uploads on the device or cooks in a
 * recording cooker. Private copies made by a mesh filter and links to deleted meshes are covered
 * as well.
 */
#include "engine/mesh/Mesh.h"

#include "engine/mesh/MeshClasses.h"
#include "engine/mesh/MeshFilter.h"
#include "engine/mesh/MeshLink.h"
#include "engine/scene/lifetime/Cloning.h"
#include "tests/base/MathMatchers.h"
#include "tests/support/GraphicsFixture.h"

namespace vexil {
namespace {

using testing::ElementsAre;
using Indices = std::vector<uint32_t>;

class MeshTest : public GraphicsFixture {
protected:
    // `mesh` is created before this body runs, so each test starts with these four vertices and no
    // triangles.
    MeshTest() : GraphicsFixture(8, 8, UseMeshClasses) {
        mesh.SetVertices(std::array<Vector3f, 4>{{{0, 0, 0}, {2, 0, 0}, {0, 4, 0}, {2, 4, 6}}});
    }

    Indices GetTriangles(size_t subMesh) const {
        Indices triangles;
        mesh.GetTriangles(subMesh, triangles);
        return triangles;
    }

    Mesh& mesh = CreateObject<Mesh>();
};

TEST_F(MeshTest, RefusesBadInputAndStaysAsItWas) {
    mesh.SetTriangles(Indices{0, 1, 3});
    // The calls run against four vertices and the triangle 0, 1, 3. Three vertices are too few
    // because index 3 is in use, and index 4 is one past the end.
    const std::pair<std::function<bool()>, const char*> cases[] = {
        {[&] { return mesh.SetVertices(std::vector<Vector3f>(65536)); }, "Mesh.vertices is too large"},
        {[&] { return mesh.SetVertices(std::vector<Vector3f>(3)); }, "Mesh.vertices is too small"},
        {[&] {
             // This setter is judged by its effect: the lambda gives false when the count is still
             // 1.
             mesh.SetSubMeshCount(std::numeric_limits<int>::max());
             return mesh.GetSubMeshCount() != 1;
         },
         "subMeshCount"},
        {[&] { return mesh.SetUV(std::vector<Vector2f>(3)); }, "Mesh.uv is out of bounds"},
        {[&] { return mesh.SetColors(std::vector<ColorRGBAf>(5)); }, "Mesh.colors is out of bounds"},
        {[&] { return mesh.SetTriangles(Indices{0, 1, 2}, 1); }, "Submesh index is out of bounds"},
        {[&] { return mesh.SetTriangles(Indices{0, 1}); }, "must be a multiple of 3"},
        {[&] { return mesh.SetTriangles(Indices{0, 1, 4}); }, "referencing out of bounds vertices"},
    };
    for (const auto& [call, message] : cases) {
        EXPECT_FALSE(call()) << message;
        // The log is not cleared between cases, so a message must appear once in its own case and
        // in none before it.
        EXPECT_EQ(engine.log.Count(message), 1) << message;
        EXPECT_EQ(mesh.GetVertexCount(), 4u);
        EXPECT_THAT(GetTriangles(0), ElementsAre(0, 1, 3));
    }
    // The largest count allowed, one below the refused 65536.
    EXPECT_TRUE(mesh.SetVertices(std::vector<Vector3f>(65535)));
}

TEST_F(MeshTest, SubMeshesStayBackToBack) {
    mesh.SetSubMeshCount(2);
    mesh.SetTriangles(Indices{0, 1, 2}, 0);
    mesh.SetTriangles(Indices{3, 2, 1}, 1);
    // Three 16-bit indices of sub-mesh 0 come first, hence 6 bytes.
    EXPECT_EQ(mesh.GetSubMesh(1).firstByte, 6u);

    mesh.SetTriangles(Indices{0, 1, 2, 2, 1, 0}, 0);
    const SubMesh& second = mesh.GetSubMesh(1);
    // Growing sub-mesh 0 to six indices pushes the second one to byte 12, and the reference sees
    // the new offset.
    EXPECT_EQ(second.firstByte, 12u);
    EXPECT_EQ(std::pair(second.firstVertex, second.vertexCount), std::pair(1u, 3u));
    // Vertices 1, 2 and 3 span (0, 0, 0) to (2, 4, 6), so centre and half size are both (1, 2, 3).
    EXPECT_EQ(second.localAABB, (AABB{{1, 2, 3}, {1, 2, 3}}));

    mesh.SetTriangles(Indices{}, 0);
    EXPECT_THAT(GetTriangles(1), ElementsAre(3, 2, 1));
    // The source lies in the index data of the mesh itself, which moves as sub-mesh 0 grows. The
    // setter must not read it after it has been shifted.
    mesh.SetTriangles(mesh.GetSubMeshIndexData(second), 0);
    EXPECT_THAT(GetTriangles(0), ElementsAre(3, 2, 1));

    // With both sub-meshes out of the way no index refers to a vertex, so shrinking to one vertex
    // is allowed.
    mesh.SetTriangles(Indices{}, 0);
    mesh.SetSubMeshCount(1);
    EXPECT_TRUE(mesh.SetVertices(std::vector<Vector3f>(1)));
    EXPECT_TRUE(mesh.GetGeometry().IsConsistent());
}

TEST_F(MeshTest, StripsKeepTheirWindingAndLoseDegenerateTriangles) {
    // The strip holds (0, 1, 2), (1, 2, 3), (2, 3, 3) and (3, 3, 0). The second is turned to 2, 1,
    // 3 to keep its winding, and the last two repeat a vertex and are dropped.
    mesh.SetTriangles(Indices{0, 1, 2, 3, 3, 0}, 0, /*isStrip=*/true);
    EXPECT_EQ(mesh.GetSubMesh(0).triangleCount, 2u);
    EXPECT_THAT(GetTriangles(0), ElementsAre(0, 1, 2, 2, 1, 3));
}

TEST_F(MeshTest, MoreVerticesGrowTheOtherChannelsAndTheSkinTables) {
    mesh.SetColors(std::vector(4, kRed));
    mesh.SetUV(std::vector<Vector2f>(4));
    mesh.SetSkin(std::vector(4, BoneInfluence{{0.6f, 0.2f, 0.2f, 0}, {5, 1, 2, 0}}));
    // Builds the two-bone table before the mesh grows; without this call a table left stale would
    // not be noticed.
    mesh.GetSkinInfluence(2);

    mesh.SetVertices(std::vector<Vector3f>(100));
    // Added vertices are white, not a repeat of the red ones.
    EXPECT_EQ(mesh.GetGeometry().colors.back(), kWhite);
    EXPECT_EQ(mesh.GetGeometry().uv.size(), 100u);
    EXPECT_TRUE(mesh.GetGeometry().uv1.empty());
    // New vertices have an influence too. Of three weights the first two are kept and rescaled:
    // 0.6 / (0.6 + 0.2) = 0.75.
    const TwoBoneInfluence last = std::get<const TwoBoneInfluence*>(mesh.GetSkinInfluence(2))[99];
    EXPECT_FLOAT_EQ(last.weight[0], 0.75f);
    // The highest bone index plus one: 5 gives 6, and after the new skin 8 gives 9.
    EXPECT_EQ(mesh.GetRequiredBoneCount(), 6u);
    mesh.SetSkin(std::vector(100, BoneInfluence{{1, 0, 0, 0}, {8, 0, 0, 0}}));
    EXPECT_EQ(mesh.GetRequiredBoneCount(), 9u);
}

TEST_F(MeshTest, UploadsOnlyWhenVerticesChangeOrMoreChannelsAreWanted) {
    constexpr VertexChannelMask kPosition = ChannelBit(kChannelPosition);
    constexpr VertexChannelMask kColor = ChannelBit(kChannelColor);
    constexpr VertexChannelMask kUV1 = ChannelBit(kChannelTexCoord1);
    // The counter is reset first, so the result is the number of uploads this one request causes.
    const auto uploadsFor = [&](VertexChannelMask wanted) {
        device.ResetFrameStats();
        mesh.GetVertexBuffer(wanted);
        return static_cast<int>(device.GetFrameStats().vertexUploads);
    };
    // Without triangles there is nothing to draw and no buffer.
    EXPECT_EQ(mesh.GetVertexBuffer(kPosition), nullptr);

    mesh.SetTriangles(Indices{0, 1, 2});
    mesh.SetUV(std::vector<Vector2f>(4));
    EXPECT_EQ(uploadsFor(kPosition), 1);
    EXPECT_EQ(uploadsFor(kPosition | kColor | kUV1 | ChannelBit(kChannelNormal)), 1);
    // The buffer keeps the wider set although only positions are asked for now. Normals are
    // missing because the mesh has none, while the second UV channel is present although just the
    // first set was given.
    EXPECT_EQ(mesh.GetVertexBuffer(kPosition)->GetChannelMask(), kPosition | kColor | kUV1);
    // Asking for colours has filled them in on the mesh itself, in white.
    EXPECT_THAT(mesh.GetGeometry().colors, testing::Each(ColorRGBA32(ColorRGBA32::kWhite)));

    // Indices are not part of the vertex buffer, so new triangles cost no vertex upload.
    mesh.SetTriangles(Indices{0, 1, 2, 1, 2, 3});
    EXPECT_EQ(uploadsFor(kPosition), 0);
    mesh.SetColors(std::vector(4, ColorRGBAf(1, 0, 0, 1)));
    EXPECT_EQ(uploadsFor(kPosition), 1);
    // Removing the first UV set takes the second channel out of the buffer as well.
    mesh.SetUV({});
    EXPECT_EQ(mesh.GetVertexBuffer(kPosition)->GetChannelMask(), kPosition | kColor);
    mesh.GetVertexBuffer(kPosition)->Unload();
    EXPECT_EQ(uploadsFor(kPosition), 1);
}

TEST_F(MeshTest, AStretchedCopyKeepsItsNormalsPerpendicular) {
    mesh.SetNormals(std::vector(4, Normalize({2, 1, 0})));
    Mesh& copy = CreateObject<Mesh>();
    copy.CopyTransformed(mesh, Matrix4x4f().SetScale({2, 1, 1}));
    EXPECT_EQ(copy.GetGeometry().vertices[3], (Vector3f{4, 4, 6}));
    // A normal is scaled by the inverse: (2, 1, 0) becomes (1, 1, 0). Scaled like a vertex it
    // would be (4, 1, 0) and lean off the surface.
    EXPECT_TRUE(IsNear(copy.GetGeometry().normals[0], Normalize({1, 1, 0})));
}

TEST_F(MeshTest, AFilterHandsOutOnePrivateCopyThatCopiesOfItsObjectDoNotFollow) {
    mesh.SetName("Wing");
    auto& filter = engine.Spawn<MeshFilter>("Bird");
    // With no shared mesh set, a new one is made and named after the game object.
    EXPECT_EQ(filter.GetInstantiatedMesh().GetName(), "Bird");

    filter.SetSharedMesh(&mesh);
    Mesh& copy = filter.GetInstantiatedMesh();
    EXPECT_EQ(copy.GetName(), "Wing Instance");
    EXPECT_EQ(copy.GetGeometry().vertices, mesh.GetGeometry().vertices);
    EXPECT_EQ(&filter.GetInstantiatedMesh(), &copy);

    // Clones the filter and returns the mesh that the clone refers to.
    const auto showCopyOfBird = [&] {
        return static_cast<MeshFilter*>(CloneObjectNamed(filter))->GetSharedMeshRef().GetIfLoaded();
    };
    const Mesh* early = showCopyOfBird();
    // Clones made while the private copy is unchanged share one mesh.
    EXPECT_EQ(showCopyOfBird(), early);
    // A change to the private copy gives later clones a fresh mesh, while `early` keeps the state
    // from before.
    copy.SetSubMeshCount(2);
    EXPECT_EQ(showCopyOfBird()->GetSubMeshCount(), 2u);
    copy.Clear();
    EXPECT_EQ(mesh.GetVertexCount(), 4u);
    EXPECT_EQ(early->GetVertexCount(), 4u);
    EXPECT_EQ(showCopyOfBird()->GetVertexCount(), 0u);
}

TEST_F(MeshTest, ALinkForgetsADeletedMesh) {
    MeshLink link(engine.CreateGameObject());
    link.Set(&mesh);
    // The fixture's `mesh` reference dangles from here on and must not be used.
    Object::DeleteObject(&mesh);
    EXPECT_EQ(link.Get(), nullptr);
}

/// Notes what it is asked to cook.
struct RecordingCooker final : CollisionCooker {
    // Registers itself for its lifetime. As a local of a test it is gone, and the cooker reset to
    // null, before the fixture is torn down.
    RecordingCooker() { SetCollisionCooker(this); }
    ~RecordingCooker() override { SetCollisionCooker(nullptr); }

    bool Cook(const Source& source, std::vector<uint8_t>& stream) override {
        // Copied, because the source holds views of data that belongs to the caller.
        points.assign(source.points.begin(), source.points.end());
        triangles.assign(source.triangles.begin(), source.triangles.end());
        flipNormals = source.flipNormals;
        // Gives the result some content; the tests rely on the counter and not on the bytes.
        stream.push_back(++cookCount);
        return true;
    }
    std::unique_ptr<CollisionMesh> CreateMesh(CollisionMeshKind, std::span<const uint8_t>) override {
        return std::make_unique<CollisionMesh>();
    }

    std::vector<Vector3f> points;
    Indices triangles;
    bool flipNormals = false;
    int cookCount = 0;
};

TEST_F(MeshTest, CooksTheScaledPointsThatItsTrianglesUse) {
    RecordingCooker cooker;
    EXPECT_EQ(mesh.GetSharedConvexMesh(), nullptr);

    mesh.SetTriangles(Indices{0, 1, 2});
    // The translation of 9 must not show up in the cooked points; the scale must, so (2, 0, 0)
    // becomes (-2, 0, 0).
    const Matrix4x4f mirror = Matrix4x4f().SetTRS({9, 9, 9}, {}, {-1, 2, 1});
    EXPECT_NE(mesh.CreateCollisionMesh(CollisionMeshKind::kTriangles, mirror, kScaleNonUniform | kScaleNegative),
              nullptr);
    // The fourth vertex is not used by the triangle and is left out.
    EXPECT_THAT(cooker.points, ElementsAre(Vector3f{}, Vector3f{-2, 0, 0}, Vector3f{0, 8, 0}));
    // A mesh of a single triangle is handed over with that triangle twice.
    EXPECT_THAT(cooker.triangles, ElementsAre(0, 1, 2, 0, 1, 2));
    EXPECT_TRUE(cooker.flipNormals);
}

TEST_F(MeshTest, TheCollisionMeshOfTheLoadingThreadServesUntilTheMeshChanges) {
    RecordingCooker cooker;
    for (const uint32_t usage : {kMeshCookTriangles, kMeshCookConvex}) {
        auto& loaded = CreateObject<Mesh>();
        loaded.SetVertices(std::vector<Vector3f>(3));
        loaded.SetTriangles(Indices{0, 1, 2});
        loaded.SetMeshUsageFlags(usage);
        // The first call stands for the loading thread and cooks what the usage flags ask for; the
        // second takes the result over on the main thread.
        loaded.AwakeAfterThreadedLoad();
        loaded.AwakeAfterLoad(AwakeMode::kLoadedOnThread);
        const bool isConvex = usage == kMeshCookConvex;
        EXPECT_NE(isConvex ? loaded.GetSharedConvexMesh() : loaded.GetSharedTriangleMesh(), nullptr);
        // One cook in all, so the request above was served from the loaded result. The exchange
        // resets the counter for the second usage.
        EXPECT_EQ(std::exchange(cooker.cookCount, 0), 1);
        EXPECT_FALSE(loaded.IsCollisionDirty());

        loaded.SetVertices(std::vector<Vector3f>(4));
        EXPECT_TRUE(loaded.IsCollisionDirty()) << usage;
    }
}

}  // namespace
}  // namespace vexil
