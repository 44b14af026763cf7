/*
 * Packs a unit vector into 16 bits and unpacks it through a table. Packing stores the order and
 * signs of the components and reduces the rest to two angles; unpacking looks up the three
 * magnitudes for those angles, then puts them back in order and restores the signs.
 */
#include "physics/mesh/convex/CompressedNormal.h"

#include <array>

namespace ph {
namespace {

constexpr int kAngleCount = 32;
constexpr int kSignShift = 3;
constexpr int kPhiShift = 6;
constexpr int kThetaShift = 11;

// The 31 steps span an eighth of a turn.
constexpr float kStep = 0.025335425f;
// The reciprocal of `kStep`.
constexpr float kStepsPerRadian = 39.470425f;

using Magnitudes = std::array<float, 3>;

/// For each value of the order bits, which of the ascending magnitudes x, y and z take.
constexpr int kRanks[8][3] = {{0, 0, 0}, {2, 0, 1}, {1, 2, 0}, {2, 1, 0}, {0, 1, 2}, {1, 0, 2}, {0, 2, 1}, {0, 0, 0}};

std::array<Magnitudes, kAngleCount * kAngleCount> tabulateMagnitudes() {
    std::array<Magnitudes, kAngleCount * kAngleCount> table;
    for (size_t entry = 0; entry < table.size(); ++entry) {
        // Theta is the high part of the entry number, as in the code's top ten bits, so those bits
        // index the table directly.
        const float theta = static_cast<float>(entry / kAngleCount) * kStep;
        const float phi = static_cast<float>(entry % kAngleCount) * kStep;
        table[entry] = {std::cos(theta) * std::cos(phi), std::sin(theta) * std::cos(phi), std::sin(phi)};
        // Sorted, because `kRanks` picks magnitudes by rank.
        std::ranges::sort(table[entry]);
    }
    return table;
}

int angleIndex(float sine) {
    // Rounding can push the sine just over 1, where `asin` would give NaN.
    return std::clamp(PhFloatTruncate(std::asin(std::min(sine, 1.0f)) * kStepsPerRadian), 0, kAngleCount - 1);
}

}  // namespace

uint16_t compressNormal(const PhVec3& normal) {
    const auto [x, y, z] = absolute(normal);
    // For (0.6, 0, -0.8) the order is 1 + 4 = 5, whose ranks 1, 0, 2 make y the smallest and z the
    // largest. The sign bits are 4.
    const int order = (x > y) | (y > z) << 1 | (x < z) << 2;
    const int signs = (normal.x < 0) | (normal.y < 0) << 1 | (normal.z < 0) << 2;
    // Neither sine comes from the largest magnitude, so both angles stay within an eighth of a
    // turn. In the example the sine 0.6 gives phi step 25 and theta step 0, which unpack to about
    // (0.59, 0, -0.81).
    const float sinPhi = std::min(std::max(x, y), z);
    const float sinTheta = std::min(x, y) / std::sqrt(1 - square(sinPhi));
    return static_cast<uint16_t>(order | signs << kSignShift | angleIndex(sinPhi) << kPhiShift |
                                 angleIndex(sinTheta) << kThetaShift);
}

PhVec3 decompressNormal(uint16_t code) {
    // Built once, on the first call.
    static const auto kTable = tabulateMagnitudes();
    const Magnitudes& magnitudes = kTable[code >> kPhiShift];
    PhVec3 normal;
    for (int axis = 0; axis < 3; ++axis) {
        const float magnitude = magnitudes[kRanks[code & 7][axis]];
        normal[axis] = (code >> (kSignShift + axis) & 1) != 0 ? -magnitude : magnitude;
    }
    return normal;
}

}  // namespace ph
