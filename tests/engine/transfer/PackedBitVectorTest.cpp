/*
 * Checks the vectors that store numbers in as few bits as asked for or needed: integers, floats
 * scaled to their range, and rotations. The tests pack values, look at the raw bytes or the chosen
 * bit width, and compare what unpacking returns, exactly for integers and within a tolerance for
 * the rest. The last test feeds hand-made vectors to IsValid.
 */
#include "engine/transfer/PackedBitVector.h"

#include <gmock/gmock.h>

#include "base/math/XorshiftRandom.h"
#include "tests/base/MathMatchers.h"

namespace vexil {
namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

TEST(PackedBitVector, FillsBytesFromTheLowestBit) {
    PackedFloatVector floats;
    // Two bits give the steps 0 to 3 over the range. 0.5 falls on 1.5 and is stored as 1, so it
    // comes back as 1/3.
    floats.PackFloats(std::array{0.0f, 0.5f, 1.0f}, 2);
    EXPECT_THAT(floats.m_Data, ElementsAre(0b110100));
    EXPECT_THAT(floats.UnpackFloats(), Pointwise(FloatNear(1e-6f), {0.0f, 1.0f / 3, 1.0f}));

    PackedIntVector integers;
    // The largest value, 5, needs three bits, so 9 bits are used and the top bit of the 5 spills
    // into a second byte.
    integers.PackInts(std::array{1u, 2u, 5u});
    EXPECT_THAT(integers.m_Data, ElementsAre(0b01'010'001, 0b1));
}

TEST(PackedBitVector, IntegersOfEveryWidthComeBack) {
    XorshiftRandom random(1);
    for (int width = 0; width <= 32; ++width) {
        // Shifted in 64 bits, because shifting a 32-bit number by 32 is undefined. Having the
        // largest value in the list forces the width.
        const auto largest = static_cast<uint32_t>((uint64_t{1} << width) - 1);
        std::vector<uint32_t> values = {largest};
        for (int i = 0; i < 10; ++i) values.push_back(random.Next() & largest);

        PackedIntVector packed;
        packed.PackInts(values);
        EXPECT_EQ(packed.m_BitSize, width);
        EXPECT_EQ(packed.UnpackInts(), values);
    }
}

TEST(PackedBitVector, UnitPrecisionHoldsForAnyRange) {
    // The 16 bits are meant for a range of 1. A range of 1000 needs 10 more, as 2^10 = 1024, and
    // 1e6 would need 20 more but stops at 32. A tiny range still gets one bit.
    for (const auto& [range, width] : {std::pair{0.0f, 16}, {1e-9f, 1}, {1.0f, 16}, {1000.0f, 26}, {1e6f, 32}}) {
        const std::array values = {0.0f, range / 4, range};
        PackedFloatVector packed;
        packed.PackFloats(values, 16, PackedFloatVector::Precision::kOfUnit);
        EXPECT_EQ(packed.m_BitSize, width) << range;
        EXPECT_THAT(packed.UnpackFloats(), Pointwise(FloatNear(2e-5f + range * 1e-6f), values)) << range;
    }
}

TEST(PackedBitVector, QuaternionsComeBackWithinTheirSteps) {
    XorshiftRandom random(2);
    std::vector<Quaternionf> rotations = {{0, 0, 0, -1}};
    for (int i = 0; i < 200; ++i) rotations.push_back(AngleAxis(random.RangeFloat(-6, 6), random.OnUnitSphere()));

    PackedQuatVector packed;
    packed.Pack(rotations);
    ASSERT_EQ(packed.m_Data.size(), 4 * rotations.size());
    EXPECT_EQ(packed.m_Data[0] & 7, 7);
    const std::vector<Quaternionf> unpacked = packed.Unpack();
    // The difference is taken by component, so the sign has to survive as well, although a negated
    // quaternion is the same rotation.
    for (size_t i = 0; i < rotations.size(); ++i) EXPECT_LT(Magnitude(unpacked[i] - rotations[i]), 0.01f) << i;
}

TEST(PackedBitVector, KnowsWhenItsDataIsTooShort) {
    // Three values of 5 bits take 15 of the 16 bits, while four would need 20. Widths over 32 are
    // refused however much data there is, and so is a huge count that needs no data at all.
    EXPECT_TRUE((PackedIntVector{3, {0, 0}, 5}.IsValid()));
    EXPECT_FALSE((PackedIntVector{4, {0, 0}, 5}.IsValid()));
    EXPECT_FALSE((PackedIntVector{1, std::vector<uint8_t>(8), 33}.IsValid()));
    EXPECT_FALSE((PackedIntVector{~0u, {}, 0}.IsValid()));
    EXPECT_FALSE((PackedQuatVector{1, {0, 0, 0}}.IsValid()));
}

}  // namespace
}  // namespace vexil
