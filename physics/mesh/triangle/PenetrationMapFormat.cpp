// The stored form of a `PenetrationMap`: "PMAP", the version and the density, then a stream of bits. It lists the grid
// points of each triangle in an order that keeps neighbours together, each as a step from the one before, and ends with
// one bit for every point that tells whether it is inside.

#include <climits>

#include "physics/geo/BlockArray.h"
#include "physics/geo/Chunk.h"
#include "physics/mesh/triangle/InternalTriangleMesh.h"
#include "physics/mesh/triangle/PenetrationMap.h"

namespace ph {
namespace {

using GridPoint = PenetrationMap::GridPoint;

constexpr std::array<char, 4> kMagic{'P', 'M', 'A', 'P'};
constexpr uint32_t kVersion = 4;
// Stands in place of a triangle index. Real ones cannot reach it, as a value holds only 30 bits of
// them.
constexpr uint32_t kEndOfRuns = UINT32_MAX;
// One less than 0 on each axis, modulo 2^32. So a first point {0, 0, 0} is the plain step {1, 1,
// 1}, and a jump from here changes all three axes and writes them all.
constexpr GridPoint kBeforeFirstPoint{UINT32_MAX, UINT32_MAX, UINT32_MAX};
// Just enough for the 26 steps and 6 jumps.
constexpr int kCodeBits = 5;
constexpr int kWordBits = 32;

/// The first codes are the steps to the 26 neighbours of a point.
constexpr std::array<std::array<int32_t, 3>, 26> kSteps{{
    {-1, 0, 0},   {1, 0, 0}, {0, -1, 0},  {0, 1, 0},  {0, 0, -1},  {0, 0, 1},                            //
    {-1, -1, 0},  {1, 1, 0}, {-1, 1, 0},  {1, -1, 0}, {0, -1, -1}, {0, 1, 1},  {0, -1, 1}, {0, 1, -1},   //
    {-1, 0, -1},  {1, 0, 1}, {-1, 0, 1},  {1, 0, -1},                                                    //
    {-1, -1, -1}, {1, 1, 1}, {-1, -1, 1}, {1, 1, -1}, {1, -1, -1}, {-1, 1, 1}, {1, -1, 1}, {-1, 1, -1},  //
}};

/// The other six are jumps, followed by the new coordinates on the axes of these masks.
constexpr std::array<uint32_t, 6> kJumpAxes{0b001, 0b010, 0b100, 0b011, 0b101, 0b111};

// Enough for the largest coordinate, density - 1, but at least 5: a density of 20 takes 5 bits and
// one of 100 takes 7. Writer and reader must agree on it.
int coordinateBits(uint32_t density) {
    return std::max(5, static_cast<int>(std::bit_width(density - 1)));
}

// Takes one bit of x, y and z in turn, from the highest down, so that points close in the key tend
// to be close in space. {1, 2, 3} gives 011 101, or 29. The 8 bits of each coordinate make a key
// of 24.
uint32_t interleavedKey(const GridPoint& point) {
    uint32_t key = 0;
    for (int bit = CHAR_BIT - 1; bit >= 0; --bit) {
        for (const uint32_t coordinate : point) key = key << 1 | (coordinate >> bit & 1);
    }
    return key;
}

// The highest bit goes first, as `BitReader::read` expects.
void pushBits(GeoBlockArray& stream, uint32_t value, int count) {
    while (count-- > 0) stream.PushBit((value >> count & 1) != 0);
}

/// Past the end every bit is 0.
class BitReader {
public:
    explicit BitReader(std::span<const std::byte> source) : bytes(source) {}

    uint32_t read(int count) {
        uint32_t value = 0;
        for (; count > 0; --count, ++position) {
            const std::byte byte = position / CHAR_BIT < bytes.size() ? bytes[position / CHAR_BIT] : std::byte{};
            value = value << 1 | (std::to_integer<uint32_t>(byte) >> (CHAR_BIT - 1 - position % CHAR_BIT) & 1);
        }
        return value;
    }

    // The position keeps counting past the end, so one check after several reads is enough.
    // Stopping exactly at the end is still good.
    bool isGood() const { return position <= bytes.size() * CHAR_BIT; }

private:
    std::span<const std::byte> bytes;
    size_t position = 0;
};

void writeMove(GeoBlockArray& stream, const GridPoint& from, const GridPoint& to, int bits) {
    std::array<int32_t, 3> step;
    uint32_t changedAxes = 0;
    for (size_t axis = 0; axis < 3; ++axis) {
        // The unsigned difference wraps and the cast makes it a signed step: from 4 to 3 is -1.
        step[axis] = static_cast<int32_t>(to[axis] - from[axis]);
        changedAxes |= uint32_t{step[axis] != 0} << axis;
    }
    const auto code = static_cast<uint32_t>(std::ranges::find(kSteps, step) - kSteps.begin());
    if (code < kSteps.size()) return pushBits(stream, code, kCodeBits);

    // The search stops before the last mask, which thus serves whatever the others do not. A
    // change in y and z alone has no mask of its own, so {4, 4, 4} to {4, 9, 7} becomes code 31
    // with all three coordinates.
    const auto jump = std::find(kJumpAxes.begin(), kJumpAxes.end() - 1, changedAxes);
    pushBits(stream, code + static_cast<uint32_t>(jump - kJumpAxes.begin()), kCodeBits);
    for (size_t axis = 0; axis < 3; ++axis) {
        if ((*jump >> axis & 1) != 0) pushBits(stream, to[axis], bits);
    }
}

GridPoint readMove(BitReader& reader, GridPoint point, int bits) {
    const uint32_t code = reader.read(kCodeBits);
    for (size_t axis = 0; axis < 3; ++axis) {
        if (code < kSteps.size()) {
            // A step below 0 wraps to a huge coordinate, which `loadValues` refuses.
            point[axis] += static_cast<uint32_t>(kSteps[code][axis]);
        } else if ((kJumpAxes[code - kSteps.size()] >> axis & 1) != 0) {
            point[axis] = reader.read(bits);
        }
    }
    return point;
}

// Consecutive triangles cost one bit, others 33. After triangle 1, a 2 is a single set bit, while
// a 5 is a clear bit and its index.
void writeTriangle(GeoBlockArray& stream, uint32_t triangle, uint32_t expected) {
    stream.PushBit(triangle == expected);
    if (triangle != expected) pushBits(stream, triangle, kWordBits);
}

}  // namespace

GeoBlockArray PenetrationMap::save() const {
    struct Entry {
        uint32_t triangle;
        uint32_t key;
        uint32_t index;
    };
    GeoScratch<Entry> entries;
    for (uint32_t index = 0; index < values.size(); ++index) {
        const uint32_t triangle = values[index].triangle;
        if (triangle != kNoTriangle) entries.push_back({triangle, interleavedKey(pointAt(index)), index});
    }
    // Sorting by triangle makes each one's points a single run, and sorting by key within it makes
    // short steps likely.
    std::ranges::sort(entries, {}, [](const Entry& entry) { return std::pair(entry.triangle, entry.key); });

    GeoBlockArray stream;
    ChunkWriter header(stream, std::endian::native);
    header.WriteArray<char>(kMagic);
    header.Write(kVersion);
    header.Write(density);

    GridPoint point = kBeforeFirstPoint;
    uint32_t expected = 0;
    for (auto entry = entries.begin(); entry != entries.end();) {
        const auto runEnd = std::ranges::upper_bound(entry, entries.end(), entry->triangle, {}, &Entry::triangle);
        writeTriangle(stream, entry->triangle, expected);
        expected = entry->triangle + 1;
        pushBits(stream, static_cast<uint32_t>(runEnd - entry), kWordBits);
        for (; entry != runEnd; ++entry) {
            writeMove(stream, point, pointAt(entry->index), coordinateBits(density));
            point = pointAt(entry->index);
        }
    }
    writeTriangle(stream, kEndOfRuns, expected);
    // Bits are in index order. `cellOutside` is not stored, because it follows from these.
    for (const Value& value : values) stream.PushBit(!value.outside);
    return stream;
}

std::unique_ptr<PenetrationMap> PenetrationMap::Create(const InternalTriangleMesh& mesh,
                                                       std::span<const std::byte> saved, PhUserOutputStream* output) {
    // The default argument is evaluated where `refuse` is called, so the report names the check
    // that failed.
    const auto refuse = [output](const char* message, std::source_location where = std::source_location::current()) {
        reportFailure(output, PhErrorCode::kInternalError, message, where);
        return nullptr;
    };
    GeoBlockArray stream(saved);
    ChunkReader header(stream);
    std::array<char, kMagic.size()> magic;
    header.ReadArray<char>(magic);
    if (magic != kMagic) return refuse("PenetrationMap::Create: the pmap file is invalid (bad header)");
    if (header.Read<uint32_t>() != kVersion) {
        return refuse("PenetrationMap::Create: the pmap file is invalid (bad version number)");
    }
    PhFoundationReport(PhErrorCode::kWarning, "PhCreatePMap: PMaps are legacy objects and should not be used.");

    const auto density = header.Read<uint32_t>();
    if (!acceptsDensity(density, output)) return nullptr;
    // Checked before the grid is allocated. The density is bounded by now, so the cube cannot
    // overflow.
    if (header.MayHold(density * density * density / CHAR_BIT)) {
        std::unique_ptr<PenetrationMap> map(new PenetrationMap(mesh, density));
        if (map->loadValues(saved.last(stream.GetRemainingBytes()))) return map;
    }
    return refuse("PenetrationMap::Create: the pmap file is invalid (bad grid)");
}

std::unique_ptr<PenetrationMap> PenetrationMap::Create(const InternalTriangleMesh& mesh, uint32_t density,
                                                       const char* cacheFile, PhUserOutputStream* output) {
    if (GeoBlockArray cached; cached.Import(cacheFile)) {
        // Gets no `output`, because an unusable cache is no failure here: the map is computed
        // instead.
        std::unique_ptr<PenetrationMap> map = Create(mesh, cached.GetBytes());
        if (map && map->density == density) return map;
    }
    std::unique_ptr<PenetrationMap> map = Create(mesh, density, output);
    if (map) map->save().Export(cacheFile);
    return map;
}

bool PenetrationMap::loadValues(std::span<const std::byte> body) {
    BitReader reader(body);
    GridPoint point = kBeforeFirstPoint;
    // The increment yields the index that `save` calls `expected`, so a set bit needs nothing
    // more.
    for (uint32_t triangle = 0;; ++triangle) {
        if (reader.read(1) == 0) triangle = reader.read(kWordBits);
        if (triangle == kEndOfRuns) break;
        // Past the end the reader gives zeros, which read as triangle 0 with an empty run, again
        // and again. Without `isGood` the loop would not end.
        if (triangle >= mesh.getTriangleCount() || !reader.isGood()) return false;

        for (uint32_t left = reader.read(kWordBits); left > 0; --left) {
            point = readMove(reader, point, coordinateBits(density));
            // Must come before the write, as it keeps `indexOf` within the grid.
            if (std::ranges::max(point) >= density || !reader.isGood()) return false;
            values[indexOf(point)].triangle = triangle;
        }
    }
    for (Value& value : values) value.outside = reader.read(1) == 0;
    // Must wait until the side of every point is read, since a cell depends on all its corners.
    markOutsideCells();
    return reader.isGood();
}

}  // namespace ph
