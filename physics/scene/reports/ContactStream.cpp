/*
 * Packs contact points into 32-bit words and walks them back out. The writer does not know its
 * counts in advance, so it writes them as zero and raises them in place as pairs, patches and
 * points arrive; the iterator counts them down again. Reader and writer must handle the same
 * fields in the same order, because the size of a point depends on its pair's flags and on its own
 * wide bit.
 */
#include "physics/scene/reports/ContactStream.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace ph {
namespace {

constexpr uint32_t kLowHalf = 0xFFFF;
constexpr int kHalfBits = 16;
// The sign bit of a float, free for this use because separations are stored as absolute values.
constexpr uint32_t kWideFeaturesBit = 0x80000000;

template <typename T>
constexpr size_t kWordCount = sizeof(T) / sizeof(uint32_t);

constexpr PhContactStreamFlag deletedFlag(int side) {
    return side == 0 ? PhContactStreamFlag::kDeletedShape0 : PhContactStreamFlag::kDeletedShape1;
}

constexpr uint32_t headerBits(PhContactStreamFlags flags) {
    return static_cast<uint32_t>(flags.bits()) << kHalfBits;
}

}  // namespace

template <typename T>
T ContactStreamIterator::read() {
    // Words are aligned to 4 bytes only, which is too little for a 64-bit pointer, so the value is
    // copied out rather than read through a cast.
    std::array<uint32_t, kWordCount<T>> raw;
    std::memcpy(raw.data(), &words[position], sizeof(T));
    position += raw.size();
    return std::bit_cast<T>(raw);
}

ContactStreamIterator::ContactStreamIterator(PhContactStream stream) : words(stream) {
    // An empty span, unlike a stream with a count of 0, has no first word to read; `pairsLeft`
    // then stays 0.
    if (!words.empty()) pairsLeft = read<uint32_t>();
}

bool ContactStreamIterator::nextPair() {
    // Uses up what the caller skipped, since the next pair's position is known only after the last
    // point of this one.
    while (nextPatch()) {
    }
    if (pairsLeft == 0) return false;
    --pairsLeft;
    shapes = read<std::array<PhShape*, 2>>();
    const auto header = read<uint32_t>();
    patchesLeft = header & kLowHalf;
    flags = PhContactStreamFlags::fromBits(static_cast<uint16_t>(header >> kHalfBits));
    return true;
}

bool ContactStreamIterator::nextPatch() {
    while (nextPoint()) {
    }
    if (patchesLeft == 0) return false;
    --patchesLeft;
    normal = read<PhVec3>();
    pointsLeft = read<uint32_t>();
    return true;
}

bool ContactStreamIterator::nextPoint() {
    if (pointsLeft == 0) return false;
    --pointsLeft;
    // Starts from the defaults, so that a point without forces or feature indices does not keep
    // those of the point before.
    point = {.position = read<PhVec3>()};
    const auto separationWord = read<uint32_t>();
    // The forced minus sign also removes the wide bit from the value: a stored 0.02 reads back as
    // -0.02 whether the bit is set or not.
    point.separation = -std::fabs(std::bit_cast<float>(separationWord));
    if (flags.has(PhContactStreamFlag::kPointForces)) point.force = read<float>();
    if (!flags.has(PhContactStreamFlag::kFeatureIndices)) return true;

    if ((separationWord & kWideFeaturesBit) != 0) {
        point.featureIndices = read<std::array<uint32_t, 2>>();
    } else {
        const auto packed = read<uint32_t>();
        point.featureIndices = {packed & kLowHalf, packed >> kHalfBits};
    }
    return true;
}

bool ContactStreamIterator::isDeletedShape(int side) const {
    return flags.has(deletedFlag(side));
}

void ContactStreamIterator::markShapeDeleted(std::span<uint32_t> stream, const PhShape* shape) {
    for (ContactStreamIterator entry(stream); entry.nextPair();) {
        // After `nextPair` the position is just past the header. The flags lie above the patch
        // count, so setting one does not disturb the walk.
        uint32_t& header = stream[entry.position - 1];
        for (const int side : {0, 1}) {
            if (entry.getShape(side) == shape) header |= headerBits(deletedFlag(side));
        }
    }
}

void ContactStreamIterator::replaceShape(std::span<uint32_t> stream, const PhShape* former, PhShape* shape) {
    for (ContactStreamIterator entry(stream); entry.nextPair();) {
        std::ranges::replace(entry.shapes, const_cast<PhShape*>(former), shape);
        constexpr size_t kHeaderWords = 1;
        // Steps back over the header and both pointers; with 64-bit pointers that is 1 + 4 words.
        uint32_t* const names = &stream[entry.position - kHeaderWords - kWordCount<decltype(entry.shapes)>];
        std::memcpy(names, entry.shapes.data(), sizeof(entry.shapes));
    }
}

template <typename T>
void MeshContactBuffer::write(const T& value) {
    const auto raw = std::bit_cast<std::array<uint32_t, kWordCount<T>>>(value);
    words.insert(words.end(), raw.begin(), raw.end());
}

void MeshContactBuffer::beginPair(PhShape* shape0, PhShape* shape1, PhContactStreamFlags pairFlags) {
    // The first word must exist already, so `reset` has to come before the first pair.
    ++words.front();
    write(std::array{shape0, shape1});
    // Kept as an index because the array may move when it grows.
    headerIndex = words.size();
    write(headerBits(pairFlags));
    flags = pairFlags;
    // Makes the first point open a patch of its own, even if its normal equals the last one of the
    // previous pair.
    patchNormal.reset();
}

void MeshContactBuffer::beginPatch(const PhVec3& normal) {
    // The count is the low half of the header, so up to 65535 patches leave the flags above it
    // untouched.
    ++words[headerIndex];
    write(normal);
    pointCountIndex = words.size();
    write(uint32_t{0});
    patchNormal = normal;
}

void MeshContactBuffer::addContact(const PhVec3& normal, const PhContactPoint& point) {
    // The comparison is exact and looks at the latest patch only: normals A, B, A give three
    // patches.
    if (patchNormal != normal) beginPatch(normal);
    ++words[pointCountIndex];

    const auto [feature0, feature1] = point.featureIndices;
    // One large index makes both wide. `kNoFeature` exceeds 16 bits too, so it survives the round
    // trip.
    const bool wide = feature0 > kLowHalf || feature1 > kLowHalf;
    write(point.position);
    write(std::bit_cast<uint32_t>(std::fabs(point.separation)) | (wide ? kWideFeaturesBit : 0));
    if (flags.has(PhContactStreamFlag::kPointForces)) write(point.force);
    if (!flags.has(PhContactStreamFlag::kFeatureIndices)) return;

    if (wide) {
        write(point.featureIndices);
    } else {
        // Features 3 and 5 become 0x00050003.
        write(feature0 | feature1 << kHalfBits);
    }
}

}  // namespace ph
