/*
 * Checks how precomputed visibility data is decoded and which renderers a camera finds visible.
 * The first half needs no scene: a writer packs a bitmap of cells against objects and regions into
 * the bit stream that PVSData::Decode reads, and the tests compare the answers with the bitmap or
 * damage the stream. The second half renders frames and asks the renderers whether they were seen,
 * or reads the probe's journal. One test there gives the writer's stream to the scene, which joins
 * the two halves.
 */
#include <bit>

#include "base/math/XorshiftRandom.h"
#include "engine/render/culling/Culler.h"
#include "engine/render/culling/Scene.h"
#include "tests/support/Probe.h"
#include "tests/support/RenderFixture.h"

namespace vexil {
namespace {

using testing::ElementsAre;
using Bitmap = std::vector<std::vector<bool>>;  ///< By cell, then by object or region.

/// Writes visibility data for cells and regions that are slabs of width 10 along x, from 0 on.
class PVSWriter {
public:
    /// The first `objectCount` columns are the objects; each column is also the region of that number.
    static std::vector<uint8_t> Write(const Bitmap& bitmap, uint32_t objectCount, uint32_t version = 5) {
        // The bitmap needs at least one row, and both sizes are written in eight bits, so they
        // have to stay below 256.
        const auto width = static_cast<uint32_t>(bitmap[0].size()), height = static_cast<uint32_t>(bitmap.size());
        PVSWriter out(bitmap);
        out.Put(0, 32).Put(version, 16).Put(8, 5).Put(width, 8).Put(height, 8).Put(width, 8).Put(height, 8);
        out.Put(objectCount, 32).Put(2 * height - 1, 32).Put(0, 32).Put(2 * width - 1, 32);
        for (const uint32_t count : {height, width}) {
            out.Put(8, 5);
            for (uint32_t i = 0; i < count; ++i) out.Put(1, 1).Put(i, 8);
        }
        out.Put(8, 6);
        for (uint32_t id = 0; id < objectCount; ++id) out.Put(id, 8);
        for (int tree = 0; tree < 3; ++tree) out.Put(1, 1).PutCodeTree(0, kCodeBits);
        // The blocks split into halves, so the outermost square has a power of two as its side and
        // covers the whole bitmap: 37 by 21 takes 64. It is at least 2, as PutBlock cannot divide
        // less.
        out.PutBlock(0, 0, std::bit_ceil(std::max({width, height, 2u})));
        for (const float bound : {0.0f, -50.0f, -50.0f, 1000.0f, 50.0f, 50.0f})
            out.Put(std::bit_cast<uint32_t>(bound), 32);
        out.PutSlabTree(height);
        out.PutSlabTree(width);
        return out.m_Bytes;
    }

private:
    // Seven bits hold the largest block code: four mixed quadrants give 2222 in base 3, which is
    // 80.
    static constexpr int kCodeBits = 7;

    explicit PVSWriter(const Bitmap& bitmap) : m_Bitmap(bitmap) {}

    // Bits go in from the lowest up, and numbers may straddle bytes. On an empty stream, Put(5, 3)
    // makes the byte 0b101, and the next call goes on at bit 3.
    PVSWriter& Put(uint32_t value, int bits) {
        for (int bit = 0; bit < bits; ++bit, ++m_Position) {
            if (m_Position % 8 == 0) m_Bytes.push_back(0);
            m_Bytes.back() |= (value >> bit & 1) << m_Position % 8;
        }
        return *this;
    }

    /// A full tree, in which a code is its value from the top bit down.
    void PutCodeTree(uint32_t prefix, int bitsLeft) {
        // A 1 opens an inner node, whose branch for 1 comes first; a 0 marks a leaf and is
        // followed by its value. Seven levels give 128 leaves.
        Put(bitsLeft > 0, 1);
        if (bitsLeft == 0) return (void)Put(prefix, 8);
        PutCodeTree(2 * prefix + 1, bitsLeft - 1);
        PutCodeTree(2 * prefix, bitsLeft - 1);
    }

    /// 0 for an empty square, 1 for a full one and 2 for a mixed one.
    uint32_t Classify(uint32_t left, uint32_t top, uint32_t size) const {
        bool hasSet = false, hasClear = false;
        // What lies beyond the bitmap counts as neither set nor clear, so a square that sticks out
        // can still be full, and one wholly outside is empty.
        for (uint32_t y = top; y < top + size && y < m_Bitmap.size(); ++y) {
            for (uint32_t x = left; x < left + size && x < m_Bitmap[y].size(); ++x)
                (m_Bitmap[y][x] ? hasSet : hasClear) = true;
        }
        return hasSet ? 1 + hasClear : 0;
    }

    void PutBlock(uint32_t x, uint32_t y, uint32_t size) {
        const uint32_t half = size / 2;
        const auto classify = [&](uint32_t quadrant) {
            return Classify(x + quadrant % 2 * half, y + quadrant / 2 * half, half);
        };
        // Quadrants run left to right, then top to bottom. Four single entries take a bit each, so
        // the first and the last set give 9. Larger ones are digits in base 3 with the first
        // quadrant highest: full, mixed, empty, empty gives 27 + 18 = 45.
        uint32_t code = 0;
        for (uint32_t quadrant = 0; quadrant < 4; ++quadrant)
            code = size == 2 ? code | classify(quadrant) << quadrant : code * 3 + classify(quadrant);
        // The top bit goes first, because it picks the branch at the root of the code tree.
        for (int bit = kCodeBits - 1; bit >= 0; --bit) Put(code >> bit, 1);
        // Mixed quadrants follow from last to first, and the reader has to expect that order. The
        // descent ends at size 2, as a single entry is never mixed.
        for (const uint32_t quadrant : {3, 2, 1, 0}) {
            if (classify(quadrant) == 2) PutBlock(x + quadrant % 2 * half, y + quadrant / 2 * half, half);
        }
    }

    void PutSlabTree(uint32_t count) {
        // The tree is a chain: node 2 * slab splits off a leaf as node 2 * slab + 1 and leads on
        // to node 2 * slab + 2. Three slabs give nodes 0 and 2 as inner ones and 1, 3 and 4 as
        // leaves.
        for (uint32_t slab = 0; slab < count; ++slab) {
            const float split = -10 * static_cast<float>(slab + 1);
            if (slab + 1 < count)
                Put(0, 1).Put(2 * slab + 1, 32).Put(2 * slab + 2, 32).Put(0, 2).Put(std::bit_cast<uint32_t>(split), 32);
            Put(1, 1).Put(slab, 32);
        }
    }

    const Bitmap& m_Bitmap;
    std::vector<uint8_t> m_Bytes;
    size_t m_Position = 0;
};

Bitmap RandomBitmap(XorshiftRandom& random, size_t width, size_t height, uint32_t percentSet) {
    Bitmap bitmap(height, std::vector<bool>(width));
    for (auto& row : bitmap) {
        for (size_t x = 0; x < width; ++x) row[x] = random.Next() % 100 < percentSet;
    }
    return bitmap;
}

TEST(PVSData, ABitmapDecodesToItself) {
    XorshiftRandom random(1);
    for (const auto& [width, height, percentSet] :
         {std::tuple{1, 1, 100}, {3, 2, 50}, {37, 21, 50}, {40, 40, 97}, {9, 60, 3}}) {
        const Bitmap bitmap = RandomBitmap(random, width, height, percentSet);
        const PVSData data = PVSData::Decode(PVSWriter::Write(bitmap, width)).value();
        for (int cell = 0; cell < height; ++cell) {
            ASSERT_EQ(data.FindCell({10 * static_cast<float>(cell + 1), 0, 50}), cell)
                << "a boundary belongs to the lower cell";
            std::vector<bool> row(width);
            data.ForEachVisibleObject(cell, [&](uint32_t id) { row.at(id) = true; });
            EXPECT_EQ(row, bitmap[cell]);
        }
        EXPECT_EQ(data.FindCell({-1, 0, 0}), PVSData::kNoCell);
    }
}

TEST(PVSData, ABoxIsVisibleWhereAnyRegionThatItTouchesIs) {
    XorshiftRandom random(4);
    const int width = 20, height = 10;
    const Bitmap bitmap = RandomBitmap(random, width, height, 20);
    const PVSData data = PVSData::Decode(PVSWriter::Write(bitmap, 0)).value();
    for (int i = 0; i < 1000; ++i) {
        const int cell = i % height;
        const float left = random.RangeFloat(-20, 180), right = left + random.RangeFloat(0, 20);
        bool expected = left < 0;  // It leaves the space that the data knows.
        for (int region = 0; region < width; ++region) {
            // A box from 12 to 25 touches regions 1 and 2, and one of them being set is enough.
            expected |= bitmap[cell][region] && left < 10 * static_cast<float>(region + 1) && right > 10 * region;
        }
        EXPECT_EQ(data.IsAABBVisible(cell, AABB::FromMinMaxBox({{left, -1, -1}, {right, 1, 1}})), expected)
            << left << " to " << right << " from cell " << cell;
    }
}

TEST(PVSData, DamagedStreamsAreRefusedOrHarmless) {
    XorshiftRandom random(2);
    const Bitmap bitmap = RandomBitmap(random, 5, 4, 50);
    const std::vector<uint8_t> intact = PVSWriter::Write(bitmap, 5);
    EXPECT_FALSE(PVSData::Decode(PVSWriter::Write(bitmap, 5, 4)));
    for (size_t length = 0; length < intact.size(); ++length)
        EXPECT_FALSE(PVSData::Decode(std::span(intact).first(length)));

    // A flipped bit may still leave a stream that decodes. Its answers do not matter, but asking
    // must do no harm, even with a box whose minimum exceeds its maximum.
    for (size_t bit = 0; bit < 8 * intact.size(); ++bit) {
        std::vector<uint8_t> bytes = intact;
        bytes[bit / 8] ^= 1 << bit % 8;
        const std::optional<PVSData> data = PVSData::Decode(bytes);
        for (float x = 5; data && x < 50; x += 10) {
            data->IsAABBVisible(data->FindCell({x, 0, 0}), {{25, 0, 0}, {24, 1, 1}});
            data->ForEachVisibleObject(data->FindCell({x, 0, 0}), [](uint32_t) {});
        }
    }
}

class Culling : public RenderFixture {
protected:
    Culling() : RenderFixture(64, 32, UseClass<Probe>) {}

    std::vector<bool> SeenAfterTwoFrames(const std::vector<PPtr<Renderer>>& renderers) {
        engine.RunFrames(2);
        std::vector<bool> seen;
        for (const PPtr<Renderer> renderer : renderers) seen.push_back(renderer->HasVisibleNode());
        return seen;
    }

    Material& red = CreatePlainMaterial({1, 0, 0, 1});
};

TEST_F(Culling, ABoxIsCulledWhenAllItsCornersAreOutsideOneClipPlane) {
    Camera& camera = AddCamera(engine, {.farClip = 20});
    camera.FindComponent<Transform>()->SetLocalEulerAngles({20, 30, 40});
    Mesh& cube = CreateCubeMesh();
    XorshiftRandom random(3);

    std::vector<PPtr<Renderer>> renderers;
    std::vector<bool> expected;
    for (int i = 0; i < 400; ++i) {
        const Vector3f centre = random.InsideUnitSphere() * 30, size = Abs(random.InsideUnitSphere()) * 8;
        renderers.emplace_back(&AddMeshRenderer(engine, cube, red, centre, size));

        // One bit per clip plane, cleared as soon as a corner is inside that plane. A bit that
        // survives means that the whole box lies outside that plane. A box may miss the view
        // without that, and it is then still expected to be seen.
        uint32_t outsideForAll = 0b111111;
        for (int corner = 0; corner < 8; ++corner) {
            const Vector3f p =
                centre + Scale(size, {corner & 1 ? 0.5f : -0.5f, corner & 2 ? 0.5f : -0.5f, corner & 4 ? 0.5f : -0.5f});
            const Vector3f clip = camera.GetWorldToClipMatrix().MultiplyPoint3(p);
            const float w = -camera.GetWorldToCameraMatrix().MultiplyPoint3(p).z;
            for (int plane = 0; plane < 6; ++plane) {
                if ((plane < 3 ? clip[plane] : -clip[plane - 3]) <= w) outsideForAll &= ~(1u << plane);
            }
        }
        expected.push_back(outsideForAll == 0);
    }
    EXPECT_GT(std::ranges::count(expected, true), 20);
    EXPECT_EQ(SeenAfterTwoFrames(renderers), expected);
}

TEST_F(Culling, LayersHaveTheirOwnMaskBitAndDistance) {
    AddCamera(engine, {.cullingMask = {~(1u << 8)}}).SetLayerCullDistance(9, 50);
    std::vector<PPtr<Renderer>> renderers;
    for (const auto& [layer, distance] : {std::pair{8, 10.0f}, {9, 49.0f}, {9, 51.0f}, {10, 900.0f}}) {
        renderers.emplace_back(&AddQuad(red, {0, 0, distance}));
        // The frame runs before the layer is set, so the culler has already met the renderer and
        // must notice the change.
        engine.RunFrames();
        renderers.back()->GetGameObject()->SetLayer(layer);
    }
    EXPECT_THAT(SeenAfterTwoFrames(renderers), ElementsAre(false, true, false, true));
}

TEST_F(Culling, ARendererHearsOnceThatItCameAndOnceThatItWent) {
    AddCamera(engine, {});
    AddCamera(engine, {});
    Renderer& renderer = AddQuad(red, {0, 0, 5});
    AddComponent<Probe>(*renderer.GetGameObject());
    const auto eventsAfter = [&](const std::function<void()>& change) {
        Probe::TakeJournal();
        change();
        // Two cameras see the renderer over three frames, and still only the change itself may be
        // told.
        for (int frame = 0; frame < 3; ++frame) RenderFrame();
        std::vector<std::string> events = Probe::TakeJournal();
        std::erase_if(events, [](const std::string& event) { return !event.starts_with("Mesh:OnBecame"); });
        return events;
    };
    const auto moveTo = [&](float z) {
        return [&, z] { renderer.FindComponent<Transform>()->SetPosition({0, 0, z}); };
    };

    EXPECT_THAT(eventsAfter(moveTo(6)), ElementsAre("Mesh:OnBecameVisible"));
    EXPECT_THAT(eventsAfter(moveTo(-6)), ElementsAre("Mesh:OnBecameInvisible"));
    EXPECT_THAT(eventsAfter(moveTo(6)), ElementsAre("Mesh:OnBecameVisible"));
    EXPECT_THAT(eventsAfter([&] { renderer.SetEnabled(false); }), ElementsAre("Mesh:OnBecameInvisible"));
    EXPECT_THAT(eventsAfter([&] { renderer.SetEnabled(true); }), ElementsAre("Mesh:OnBecameVisible"));
    // Flushing forgets what was visible, so the renderer goes and comes again without having
    // moved.
    EXPECT_THAT(eventsAfter(FlushAllCullers), ElementsAre("Mesh:OnBecameInvisible", "Mesh:OnBecameVisible"));
}

TEST_F(Culling, TheCamerasCellDecidesWhatMayBeSeen) {
    Transform& eye = *AddCamera(engine, {.orthographic = true}).FindComponent<Transform>();
    // Two static objects, then moving ones in region 0 and in region 1.
    std::vector<PPtr<Renderer>> renderers;
    for (const float x : {15.0f, 5.0f, 5.0f, 15.0f}) renderers.emplace_back(&AddQuad(red, {x, 0, 5}));
    const auto useData = [&](const std::vector<uint8_t>& data) {
        GetScene().SetPVSData(data, {renderers[0], renderers[1]});
        GetScene().AwakeAfterLoad(AwakeMode::kLoaded);
    };
    // Static objects go by their own column, moving ones by the column of their region. From cell
    // 0 that shows object 0, although it stands at x = 15, and the mover at 5; cell 1 shows the
    // other two.
    useData(PVSWriter::Write({{true, false}, {false, true}}, 2));

    EXPECT_THAT(SeenAfterTwoFrames(renderers), ElementsAre(true, false, true, false));
    eye.SetPosition({15, 0, 0});
    EXPECT_THAT(SeenAfterTwoFrames(renderers), ElementsAre(false, true, false, true));
    renderers[1]->SetEnabled(false);
    // At x = -1 the eye is in no cell, so nothing is ruled out; the one false entry is the
    // disabled renderer.
    eye.SetPosition({-1, 0, 0});
    EXPECT_THAT(SeenAfterTwoFrames(renderers), ElementsAre(true, false, true, true));

    eye.SetPosition({15, 0, 0});
    // These bytes do not decode, and the old data must be gone too: from cell 1 it would hide the
    // first and the third renderer.
    useData({1, 2, 3});
    EXPECT_THAT(SeenAfterTwoFrames(renderers), ElementsAre(true, false, true, true));
}

TEST_F(Culling, ACallbackThatCullsOrFlushesIsReportedAndTheNextFrameIsWhole) {
    Camera& camera = AddCamera(engine, Orthographic());
    Probe& probe = *AddComponent<Probe>(*AddQuad(CreatePlainMaterial({1, 0, 0, 1}), {0, 0, 5}).GetGameObject());
    const std::pair<std::function<void()>, const char*> misdeeds[] = {
        {[&] { camera.Cull(); }, "Recursive culling with the same camera is not possible"},
        {FlushAllCullers, "Flushing Culler but we havent completed rendering."}};
    for (const auto& [misdeed, message] : misdeeds) {
        probe.on["OnWillRenderObject"] = misdeed;
        probe.GetGameObject()->RefreshSupportedMessages();
        engine.RunFrames();
        EXPECT_EQ(engine.log.Count(message), 1);
        probe.on.clear();
        EXPECT_EQ(RenderCentre(), kRed);
    }
}

}  // namespace
}  // namespace vexil
