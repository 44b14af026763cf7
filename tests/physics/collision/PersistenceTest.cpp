/*
 * Checks the state that contacts carry from one step to the next: anchors that measure how far a
 * contact has slid since it began, a ring of cached blocks, and stamps that mark visited vertices.
 * The anchor tests clear the refreshed flags before each update and then hand in the new contacts.
 * A position error has its first component along the contact normal and the rest along the
 * surface.
 */
#include <ctime>
#include <span>
#include <vector>

#include "physics/collision/LowContactAnchor.h"
#include "physics/mesh/convex/VertexStamps.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {
namespace {

TEST(ContactFrame, TurnsTheXAxisOntoTheNormal) {
    RandomGeometry random;
    for (const PhVec3& normal : {kAxisX, -kAxisX, kAxisY, random.direction(), -random.direction()}) {
        EXPECT_THAT(QuatFromXAxisTo(normal).rotate(kAxisX), IsNear(normal));
    }
}

TEST(ContactAnchors, MeasureASlideUntilTheContactsStopMatching) {
    LowArray<LowContactAnchor> anchors;
    // The second contact comes first in later steps, which must not matter.
    const auto step = [&](float slide, const PhVec3& normal = kAxisY) {
        for (LowContactAnchor& anchor : anchors) anchor.refreshed = false;
        const float side = anchors.empty() ? 1 : -1;
        const LowContact contacts[] = {{{side, 0, slide}, normal, -0.02f}, {{-side, 0, slide}, normal, -0.02f}};
        LowUpdateContactAnchors({{}, {0, 1, slide}}, {}, anchors, contacts, 0.15f, 0.05f);
        EXPECT_EQ(anchors.size(), 2u);
        return anchors[0].positionError;
    };
    // The 0.03 is the last argument, 0.05, less the depth of 0.02. Each step slides by only 0.1,
    // but the limit of 0.15 counts from the start, so 0.2 begins a new anchor.
    EXPECT_THAT(step(0), IsNear({0.03f, 0, 0}));
    EXPECT_THAT(step(0.1f), IsNear({0.03f, 0, 0.1f}));
    EXPECT_THAT(anchors[0].point, IsNear({1, 0, 0.1f}));
    EXPECT_THAT(step(0.2f), IsNear({0.03f, 0, 0})) << "too far from where it began";
    EXPECT_THAT(step(0.3f, PhVec3(0.1f, 1, 0).unit()), IsNear({0.03f, 0, 0})) << "another normal";
}

TEST(ContactAnchors, OfASlabOnFineGroundAreFoundAgainAtOnce) {
    constexpr size_t kCount = 40000;
    std::vector<LowContact> ground;
    for (int i = 0; i < 40200; ++i) ground.push_back({{0.1f * (i % 200), 0, 0.1f * (i / 200)}, kAxisY, -0.02f});
    LowArray<LowContactAnchor> anchors;
    LowBuildContactAnchors({}, {}, anchors, std::span(ground).first(kCount), 0.05f);  // Takes the memory.

    for (const size_t rowsPassed : {0, 1}) {
        const std::clock_t start = std::clock();
        LowBuildContactAnchors({}, {}, anchors, std::span(ground).first(kCount), 0.05f);
        const std::clock_t built = std::clock();
        for (LowContactAnchor& anchor : anchors) anchor.refreshed = false;
        // Shifted by one row, contact i belongs to anchor i + 200, so comparing equal places in
        // the two lists is not enough.
        LowUpdateContactAnchors({}, {}, anchors, std::span(ground).subspan(200 * rowsPassed, kCount), 0.05f, 0.05f);
        EXPECT_LT(std::clock() - built, 6 * (built - start)) << rowsPassed << ": much longer if the work is quadratic";
    }
}

TEST(GenericCache, KeepsABlockUntilTheRingComesRoundToIt) {
    LowGenericCache ring(64);
    const LowCacheHandle oldest = ring.reserve(8);
    const LowCacheHandle kept = ring.storeBlock(std::array{std::byte{42}});
    ring.reserve(51);
    EXPECT_NE(ring.resolve(oldest), nullptr);

    // The offset counts on past 64 instead of returning to 0, though the block takes the bytes of
    // the oldest one.
    EXPECT_EQ(ring.reserve(8).offset, 64u) << "a block never straddles the end";
    EXPECT_EQ(ring.resolve(oldest), nullptr);
    EXPECT_EQ(*ring.resolve(kept), std::byte{42});
    EXPECT_EQ(LowGenericCache(64).resolve(kept), nullptr);
    EXPECT_EQ(ring.resolve(ring.reserve(65)), nullptr);
}

TEST(VertexStamps, LetEachSearchVisitAVertexOnce) {
    VertexStamps stamps;
    for (const size_t count : {10, 300, 5}) {
        // Growing and shrinking must both forget earlier visits; 4 is the last index below a count
        // of 5.
        stamps.begin(count);
        EXPECT_TRUE(stamps.visit(4));
        EXPECT_FALSE(stamps.visit(4));
    }
}

}  // namespace
}  // namespace ph::test
