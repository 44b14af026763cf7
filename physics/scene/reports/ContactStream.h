#pragma once

// The contact points between two actors, packed into 32-bit words:
//
//   stream: number of pairs, then the pairs
//   pair:   two shape pointers, a header (patch count | `PhContactStreamFlag`s << 16), then the patches
//   patch:  normal, number of points, then the points
//   point:  position, separation, [force], [feature indices]
//
// A separation is stored without its sign. In its place stands a bit that says whether the two feature indices take a
// word each or share one.

#include <optional>
#include <span>

#include "physics/foundation/Allocator.h"
#include "physics/scene/PublicTypes.h"

namespace ph {

using PhContactStream = std::span<const uint32_t>;

enum class PhContactStreamFlag : uint16_t {
    kFeatureIndices = 0x4,
    kDeletedShape0 = 0x8,  ///< The shape was released since: its pointer is only a name.
    kDeletedShape1 = 0x10,
    kPointForces = 0x80,
};
using PhContactStreamFlags = PhFlags<PhContactStreamFlag>;

inline constexpr uint32_t kNoFeature = 0xFFFFFFFF;

struct PhContactPoint {
    PhVec3 position{};     ///< On one of the two shapes. After a fast impact it is deep in the other.
    float separation = 0;  ///< Reads back as zero or less: how deep.
    float force = 0;       ///< Along the normal, in newtons; needs `PhShapeFlag::kPointForces`.
    std::array<uint32_t, 2> featureIndices{kNoFeature, kNoFeature};  ///< Need `PhShapeFlag::kFeatureIndices`.
};

/// Walks a stream in three nested loops: `while (nextPair()) while (nextPatch()) while (nextPoint())`.
/// An inner loop may be left early or skipped.
class ContactStreamIterator {
public:
    explicit ContactStreamIterator(PhContactStream stream);

    bool nextPair();
    bool nextPatch();
    bool nextPoint();

    PhShape* getShape(int side) const { return shapes[side]; }
    bool isDeletedShape(int side) const;
    PhContactStreamFlags getFlags() const { return flags; }

    /// Points from the second shape towards the first.
    const PhVec3& getPatchNormal() const { return normal; }
    const PhContactPoint& getPoint() const { return point; }

    /// Flags every entry of the stream that names `shape` as deleted.
    static void markShapeDeleted(std::span<uint32_t> stream, const PhShape* shape);
    /// Has every entry that names the former shape name another.
    static void replaceShape(std::span<uint32_t> stream, const PhShape* former, PhShape* shape);

private:
    template <typename T>
    T read();

    PhContactStream words;
    size_t position = 0;
    uint32_t pairsLeft = 0;
    uint32_t patchesLeft = 0;
    uint32_t pointsLeft = 0;
    std::array<PhShape*, 2> shapes{};
    PhContactStreamFlags flags;
    PhVec3 normal;
    PhContactPoint point;
};

/// Writes a stream. It keeps its memory from one stream to the next.
class MeshContactBuffer {
public:
    /// Starts a stream without pairs.
    void reset() { words.assign(1, 0); }

    void beginPair(PhShape* shape0, PhShape* shape1, PhContactStreamFlags pairFlags);

    /// Adds a point to the current pair, in a new patch when its normal differs from the previous point's.
    void addContact(const PhVec3& normal, const PhContactPoint& point);

    std::span<uint32_t> getStream() { return words; }
    PhContactStream getStream() const { return words; }

private:
    template <typename T>
    void write(const T& value);
    void beginPatch(const PhVec3& normal);

    PhArray<uint32_t> words;
    size_t headerIndex = 0;
    size_t pointCountIndex = 0;
    PhContactStreamFlags flags;
    std::optional<PhVec3> patchNormal;
};

}  // namespace ph
