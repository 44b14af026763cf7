/*
 * Overwrites a few bytes in the copied files and remembers what stood there, so that the next call
 * can first make them whole. Each hit picks an object, a place in it or in the table, and a word
 * to write. All choices come from the caller's generator, so the same seed and files give the same
 * damage.
 */
#include "tests/game/abuse/DamagedBundle.h"

#include <algorithm>
#include <bit>
#include <filesystem>
#include <limits>

namespace vexil {
namespace {

/// Beyond these, a large object is mostly pixels, samples or vertices.
constexpr int kTellingBytes = 400;
constexpr int kDrawsForRareClasses = 300;

/// The few cameras and fonts are hit about as often as the many transforms.
const ObjectInfo& ChooseObject(std::mt19937& random, const std::vector<ObjectInfo>& objects) {
    // A third of the calls draw once, which favours common classes. The others keep the last
    // object drawn of each class and pick among the classes evenly. A class with one object in a
    // hundred turns up in 300 draws about 95 times in 100.
    std::map<ClassID, const ObjectInfo*> oneOfEachClass;
    for (int draw = random() % 3 == 0 ? 1 : kDrawsForRareClasses; draw > 0; --draw) {
        const ObjectInfo& object = objects[random() % objects.size()];
        oneOfEachClass[object.classID] = &object;
    }
    return *std::next(oneOfEachClass.begin(), random() % oneOfEachClass.size())->second;
}

// Places are counted from the start or, one time in four, from the end, and rounded down to a word
// within the object. With a size of 1000, offset 10 gives 8 or, from the end, 988. An empty object
// counts as one byte, since a remainder by 0 is undefined.
size_t ChoosePlaceIn(std::mt19937& random, const ObjectInfo& object) {
    const int size = std::max(object.byteSize, 1);
    const int reach = random() % 3 == 0 ? size : std::min(size, kTellingBytes);
    const size_t offset = random() % reach;
    return object.byteStart + (random() % 4 == 0 ? size - 1 - offset : offset) / 4 * 4;
}

/// The table of objects follows the last of them.
size_t ChoosePlaceInTable(std::mt19937& random, const std::string& path, const ObjectInfo& last) {
    const size_t table = last.byteStart + last.byteSize;
    return table + random() % (std::filesystem::file_size(path) - table - sizeof(int32_t));
}

uint32_t ChooseWord(std::mt19937& random, const ObjectInfo& object, size_t objectCount) {
    using Limits = std::numeric_limits<float>;
    constexpr uint32_t kIntegers[] = {0, 1, 0xFFFF, 0xFFFFFFFF, 0x7FFFFFFF, 0x80000000};
    constexpr float kFloats[] = {-1, 1e6f, 4e37f, Limits::infinity(), Limits::quiet_NaN()};
    constexpr int kNeighbours = 6;
    switch (random() % 10) {
        case 0: return random();
        case 1: return random() % 200;
        case 2: return random() % objectCount;
        // A link to the object itself or to a close relative makes rings and shared parts.
        case 3: return object.pathID - kNeighbours + random() % (2 * kNeighbours);
        case 4:
        case 5:
        case 6: return std::bit_cast<uint32_t>(kFloats[random() % std::size(kFloats)]);
        default: return kIntegers[random() % std::size(kIntegers)];
    }
}

}  // namespace

void DamagedBundle::Damage(std::mt19937& random) {
    // Patches may overlap, so the newest is undone first: its original bytes may include those of
    // an earlier patch.
    for (; !m_Patches.empty(); m_Patches.pop_back()) {
        const Patch& patch = m_Patches.back();
        ExchangeBytes(patch.path, patch.position, patch.original);
    }

    const size_t objectsPerHit = random() % 2 ? 20 : 200;
    for (const auto& [path, objects] : GetObjects()) {
        // A file of 1000 objects takes 0 to 52 hits at 20 objects per hit, and 0 to 7 at 200.
        for (size_t hits = random() % (objects.size() / objectsPerHit + 3); hits > 0; --hits) {
            const ObjectInfo& object = ChooseObject(random, objects);
            const size_t place =
                random() % 100 == 0 ? ChoosePlaceInTable(random, path, objects.back()) : ChoosePlaceIn(random, object);
            const uint32_t word = ChooseWord(random, object, objects.size());
            const std::string bytes(reinterpret_cast<const char*>(&word), random() % 4 == 0 ? 1 : sizeof word);
            m_Patches.push_back({path, place, ExchangeBytes(path, place, bytes)});
        }
    }
}

}  // namespace vexil
