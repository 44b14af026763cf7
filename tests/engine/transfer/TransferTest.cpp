/*
 * Checks the passes that run over an object's fields through its one Transfer method: writing to
 * bytes, reading back, remapping references and describing the type tree. Reference and Record
 * stand for serialized types, and what a pass does with a field depends on the transfer object
 * handed in. Write and Read wrap the two binary passes, so a test can write one type and read
 * another from the same bytes, which is how broken counts and cut data are made.
 */
#include "engine/transfer/Transfer.h"

#include <gmock/gmock.h>

#include <map>

#include "base/math/Color.h"
#include "base/math/Matrix4x4.h"
#include "base/math/Vector3.h"
#include "engine/transfer/MemoryCacher.h"
#include "tests/base/CapturedLog.h"
#include "tests/base/TemporaryFolder.h"

namespace vexil {
namespace {

using Bytes = std::vector<uint8_t>;
using testing::ElementsAre;
using testing::Pair;

struct Reference {
    static const char* GetTypeString() { return "PPtr<Thing>"; }
    void Transfer(auto& transfer) { transfer.TransferInstanceID(id); }
    bool operator==(const Reference&) const = default;

    int32_t id = 0;
};

struct Record {
    enum class Kind : int32_t { kPlain, kFancy };

    static const char* GetTypeString() { return "Record"; }

    // The order of these calls is the order in the stream, for reading as well as writing, so
    // moving one changes the format.
    void Transfer(auto& transfer) {
        transfer.Transfer(position, "position", kMetaDebug);
        transfer.Transfer(enabled, "enabled");
        // Pads after the single byte of the bool, so that the name starts on a multiple of 4. The
        // type tree shows this as kMetaAlignAfter on "enabled".
        transfer.Align();
        transfer.Transfer(name, "name");
        transfer.Transfer(kind, "kind");
        transfer.Transfer(color, "color");
        transfer.Transfer(poses, "poses");
        transfer.TransferTypelessData(pixels, "pixels");
        transfer.Transfer(parts, "parts", kMetaStrongReference);
        // As the last field, owner lies behind each place where a test cuts the bytes.
        transfer.Transfer(owner, "owner", kMetaHidden);
    }

    bool operator==(const Record&) const = default;

    Vector3f position;
    bool enabled = false;
    std::string name;
    Kind kind = Kind::kPlain;
    ColorRGBA32 color;
    std::vector<Matrix4x4f> poses;
    Bytes pixels;
    std::multimap<std::string, Reference> parts;
    Reference owner;
};

// The 1001 pixels need padding after them. The multimap sorts by key and keeps equal keys in the
// order given, so its ids come as 4, 6, 2.
Record MakeRecord() {
    Record record{{1, 2, 3}, true, "hello", Record::Kind::kFancy, {1, 2, 3, 4}, {}, Bytes(1001, 7), {}, {10}};
    record.poses.resize(9);
    record.poses[8].Get(0, 3) = 5;
    record.parts = {{"b", {6}}, {"a", {4}}, {"b", {2}}};
    return record;
}

// Takes a copy, because Transfer needs an object it could change. CompleteWriting comes before the
// bytes are handed out.
template <class T>
Bytes Write(T value) {
    Bytes bytes;
    MemoryCacher cache(bytes);
    BinaryWriteTransfer transfer(cache);
    transfer.Transfer(value, "Base");
    EXPECT_TRUE(transfer.CompleteWriting());
    return bytes;
}

template <class T>
T Read(Bytes bytes) {
    MemoryCacher cache(bytes);
    BinaryReadTransfer transfer(cache, 0, bytes.size());
    T value{};
    transfer.Transfer(value, "Base");
    // Reading must either use up all bytes or report that it ran out of them; leftover bytes fail
    // the test.
    EXPECT_TRUE(transfer.End() == bytes.size() || transfer.IsOutOfBounds());
    return value;
}

TEST(BinaryPasses, EncodeEachKindOfField) {
    // Strings are padded to 4 bytes after their characters, but a vector of int16_t is not, and
    // neither are the two halves of a pair. Maps are written in key order. A reference takes 8
    // bytes, and the upper four stay zero even for a negative id.
    EXPECT_EQ(Write(std::string("hello")), (Bytes{5, 0, 0, 0, 'h', 'e', 'l', 'l', 'o', 0, 0, 0}));
    EXPECT_EQ(Write(std::string()), (Bytes{0, 0, 0, 0}));
    EXPECT_EQ(Write(std::pair(true, uint16_t{0x1234})), (Bytes{1, 0x34, 0x12}));
    EXPECT_EQ(Write(std::vector<int16_t>{-2}), (Bytes{1, 0, 0, 0, 0xFE, 0xFF}));
    EXPECT_EQ(Write(std::map<uint8_t, char>{{9, 'z'}, {3, 'a'}}), (Bytes{2, 0, 0, 0, 3, 'a', 9, 'z'}));
    EXPECT_EQ(Write(Reference{-2}), (Bytes{0xFE, 0xFF, 0xFF, 0xFF, 0, 0, 0, 0}));

    Matrix4x4f translation;
    translation.Get(0, 3) = 5;
    // The 16 in front makes the matrix readable as a vector of 16 floats. Row 0, column 3 turns up
    // as float 3, so a row is stored in one piece.
    EXPECT_EQ(Read<std::vector<float>>(Write(std::pair(int32_t{16}, translation)))[3], 5) << "stored by rows";
}

TEST(BinaryPasses, RecordsSurviveARoundTripWhereverBlocksEnd) {
    // Longer names push all later fields onward, so that block edges fall at different places in
    // them.
    for (size_t nameLength = 0; nameLength < 300; nameLength += 3) {
        Record record = MakeRecord();
        record.name.assign(nameLength, 'n');
        ASSERT_EQ(Read<Record>(Write(record)), record) << nameLength;
    }
}

TEST(BinaryPasses, TypelessDataCanBeSkippedWithItsPadding) {
    Bytes bytes = {1, 0, 0, 0, 7, 0, 0, 0, 42, 0, 0, 0};
    MemoryCacher cache(bytes);
    BinaryReadTransfer transfer(cache, 0, bytes.size());
    // Skips the count, the one byte and its three bytes of padding, which leaves the reader at the
    // 42.
    transfer.SkipTypelessData();
    int32_t next = 0;
    transfer.Transfer(next, "next");
    EXPECT_EQ(next, 42);
    EXPECT_EQ(transfer.End(), bytes.size());
}

TEST(BinaryPasses, ImpossibleCountsAreCorruptionAndAllocateNothing) {
    for (const int32_t count : {-1, 3, INT32_MAX}) {
        const CapturedLog log;
        // The double supplies 8 bytes, enough for two floats. A count of 3 is the smallest that
        // cannot be met.
        EXPECT_TRUE(Read<std::vector<float>>(Write(std::pair(count, 1.0))).empty());
        EXPECT_EQ(log.Count("The file 'MemoryStream' is corrupted!"), 1) << count;
    }
}

TEST(BinaryPasses, AnArrayHasNoMoreElementsThanItsBytesCanHold) {
    constexpr int32_t kCount = 100000;
    Bytes zeros = Write(kCount);
    // The count equals the number of bytes that follow, so a check for one byte per element would
    // let it pass. Yet an empty string takes 4 bytes and a pair 4 + 8 = 12, so at most 25000 or
    // 8333 whole elements are there, and one more may be begun before the end is noticed.
    zeros.resize(zeros.size() + kCount);
    const CapturedLog log;
    EXPECT_LE(Read<std::vector<std::string>>(zeros).size(), kCount / 4 + 1);
    EXPECT_LE((Read<std::multimap<std::string, Reference>>(zeros).size()), kCount / 12 + 1);
}

TEST(BinaryPasses, EveryCutOfARecordIsReportedOnce) {
    const Bytes whole = Write(MakeRecord());
    for (size_t length = 0; length < whole.size(); length += 5) {
        const CapturedLog log;
        EXPECT_EQ(Read<Record>(Bytes(whole.data(), whole.data() + length)).owner.id, 0);
        // Many fields may lie behind the cut, but only the first read past the end is logged.
        ASSERT_EQ(log.Count("[Position out of bounds!]"), 1) << length;
    }
}

TEST(BinaryPasses, ArraysComeFromAnActiveResourceImageWithinItsBounds) {
    const TemporaryFolder folder;
    folder.Write("level.resourceImage", "abcdef");
    const ResourceImages images = OpenResourceImages(folder / "level");
    const CapturedLog log;

    // The array has 4 bytes and the image 6. Offset 2 just fits, offset 3 would end at 7, and a
    // negative offset is refused too.
    for (const auto& [offset, expected] : {std::pair{2, "cdef"}, {3, ""}, {-1, ""}}) {
        Bytes bytes = Write(std::pair(int32_t{4}, offset));
        MemoryCacher cache(bytes);
        BinaryReadTransfer transfer(cache, 0, bytes.size());
        transfer.SetResourceImages(images);
        // The folder holds an image of the memory kind alone, so the other kind cannot be
        // activated.
        EXPECT_FALSE(transfer.ActivateResourceImage(ResourceImageKind::kGpu));
        ASSERT_TRUE(transfer.ActivateResourceImage(ResourceImageKind::kMemory));
        std::string text;
        transfer.Transfer(text, "text");
        EXPECT_EQ(text, expected);
        EXPECT_TRUE(transfer.ReadResourceImage(0, 1).empty()) << "the image serves one array";
    }
    // Logged for offsets 3 and -1, while the failed activation below is logged in each of the
    // three passes.
    EXPECT_EQ(log.Count("is shorter than its serialized file expects"), 2);
    EXPECT_EQ(log.Count("Resource image for 'MemoryStream' couldn't be loaded!"), 3);
}

TEST(RemapPass, SeesEachReferenceWithTheFlagsAroundIt) {
    struct Doubler final : GenerateIDFunctor {
        int32_t GenerateInstanceID(int32_t id, MetaFlags flags) override {
            seen.emplace_back(id, flags);
            return 2 * id;
        }
        std::vector<std::pair<int32_t, MetaFlags>> seen;
    };

    for (const bool writeBack : {false, true}) {
        Record record = MakeRecord();
        Doubler doubler;
        // The flags given for the base are joined with those of each field on the way down.
        // Without writeBack the functor is still asked, but its answers are dropped.
        PPtrRemapTransfer(doubler, kTransferNone, writeBack).Transfer(record, "Base", kMetaSimple);
        const MetaFlags strong = kMetaSimple | kMetaStrongReference;
        EXPECT_THAT(doubler.seen, ElementsAre(Pair(4, strong), Pair(6, strong), Pair(2, strong),
                                              Pair(10, kMetaSimple | kMetaHidden)));
        EXPECT_EQ(record.owner.id, writeBack ? 20 : 10);
        EXPECT_EQ(record.parts.rbegin()->second.id, writeBack ? 4 : 2);
    }
}

TEST(TypeTreePass, DescribesLayoutFlagsAndPlaces) {
    Record record;
    TypeTree root;
    // The record's address and size let nodes carry offsets and field addresses.
    TypeTreeTransfer(root, kTransferSkipDebugIndices, &record, sizeof(record)).Transfer(record, "Base");
    const auto node = [&](const char* path) -> const TypeTree& { return *FindTypeTreeNodeByPath(root, path); };

    // A size of -1 marks data of varying length. Flags pass from a field to the nodes inside it,
    // as with position.y, but alignment sits where the padding happens: on the Array within a
    // string, whose own node gets kMetaAlignsWithin.
    const std::tuple<const char*, const char*, int, uint32_t> expected[] = {
        {"position", "Vector3f", 12, kMetaDebug},
        {"position.y", "float", 4, kMetaDebug},
        {"enabled", "bool", 1, kMetaAlignAfter},
        {"name", "string", -1, kMetaAlignsWithin},
        {"name.Array", "Array", -1, kMetaHidden | kMetaAlignAfter},
        {"name.Array.data", "char", 1, kMetaHidden},
        {"kind", "int", 4, kMetaNone},
        {"color.rgba", "UInt32", 4, kMetaHidden},
        {"poses.Array.data", "Matrix4x4f", 64, kMetaNone},
        {"pixels", "TypelessData", -1, kMetaAlignAfter},
        {"parts.Array.data.second", "PPtr<Thing>", 8, kMetaStrongReference},
        {"owner.m_PathID", "SInt32", 4, kMetaHidden},
    };
    for (const auto& [path, type, byteSize, flags] : expected) {
        // Comes first because node dereferences the result without a check.
        ASSERT_TRUE(FindTypeTreeNodeByPath(root, path)) << path;
        EXPECT_EQ(std::tuple(node(path).type, node(path).byteSize, uint32_t{node(path).metaFlags}),
                  std::tuple(type, byteSize, flags))
            << path;
    }
    EXPECT_EQ(root.byteSize, -1);
    EXPECT_EQ(node("position.y").byteOffset, 4);
    EXPECT_EQ(node("position.y").fieldAddress, &record.position.y);
    // The matrices live in the vector's own memory, outside the record, so they have no offset in
    // it.
    EXPECT_EQ(node("poses.Array.data").byteOffset, -1);
    EXPECT_EQ(node("position.z").index, -1);
    // The debug nodes of position and its parts take no index, so the count goes on as if they
    // were absent.
    EXPECT_EQ(node("enabled").index, 1);
    // A path has to match whole names in their exact case, and it starts below the root.
    for (const char* path : {"Position", "position.", "posit", "Base.position", ""}) {
        EXPECT_FALSE(FindTypeTreeNodeByPath(root, path)) << path;
    }
}

}  // namespace
}  // namespace vexil
