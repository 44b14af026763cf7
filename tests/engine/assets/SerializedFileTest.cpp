/*
 * Checks which serialized files open, what is read from them and what is logged about the others.
 * Most files come from PackedFile, which lays out a single node byte by byte; a test changes a
 * field of that layout, opens the result through the fixture and looks at the object or the
 * message. Changes of a class between writing and reading are played by registering another class
 * under the same ID. The last test feeds in shortened and randomly altered files.
 */
#include <random>

#include "engine/assets/BuiltinResourceTable.h"
#include "engine/object/UseClass.h"
#include "engine/transfer/TypeTreeTransfer.h"
#include "tests/engine/assets/AssetFixture.h"

namespace vexil {
namespace {

/// A file of one node, packed field by field without the project's writer, so that the two cannot share a mistake.
struct PackedFile {
    // Together the defaults make a file that opens, and a test changes only what it is about. If
    // the engine's version or platform moves on, these must follow, or the refusals would happen
    // for the wrong reason.
    uint32_t version = 8;
    uint8_t endianness = 0;
    std::string engineVersion = "9.4.0k2";
    uint32_t platform = 9;
    uint32_t typeTreeFlag = 0;
    bool longPathIDs = false;
    uint32_t objectCount = 1;
    // The size of the node in Pack: 4 for the name's length, 3 for "abc", 1 of padding, 4 for the
    // value, 8 for the link and 4 * 8 for the null references.
    uint32_t objectSize = 52;
    uint32_t classID = 190;
    uint32_t externalCount = 1;
    std::string external = "other";
    // Unset means the true size; a plain 0 could not express that, because 0 is itself a case to
    // test.
    std::optional<uint32_t> metadataSize = std::nullopt;
    // Added to the true file size in the header, so 1 claims a byte more than there is.
    int32_t fileSizeError = 0;

    // Each step shifts one byte down and cuts off the rest. For 0x0102 in two bytes, big-endian
    // shifts by 8 and then 0 and gives 01 02; little-endian gives 02 01.
    static std::string Integer(uint64_t value, int size, bool bigEndian) {
        std::string bytes;
        for (int i = 0; i < size; ++i) bytes += static_cast<char>(value >> 8 * (bigEndian ? size - 1 - i : i));
        return bytes;
    }

    // Each version check leaves out what an older layout lacks. Version 5, for example, has the 16
    // bytes before the external name and the trailer, but no engine version, platform, ID flag or
    // "buffered" string.
    std::string Metadata() const {
        const auto word = [&](uint64_t value, int size = 4) { return Integer(value, size, endianness != 0); };
        // The byte order comes first, as a single byte, because it decides how the words after it
        // are read.
        std::string bytes(1, static_cast<char>(endianness));
        if (version >= 7) bytes += engineVersion + '\0';
        if (version >= 8) bytes += word(platform);
        bytes += word(typeTreeFlag);
        if (version >= 7) bytes += word(longPathIDs);
        bytes += word(objectCount);
        // One entry at most is written, whatever the count says, so a larger count promises
        // objects that are not there. The same goes for the externals below.
        if (objectCount > 0) {
            // The long ID has 5 in its lower 32 bits, and the tests find the object under 5 in
            // both forms.
            bytes += longPathIDs ? word(0x100000005, 8) : word(5);
            // The node starts at 12, right behind the three header words of 4 bytes each.
            bytes += word(12) + word(objectSize) + word(0) + word(classID, 2) + word(0, 2);
        }
        bytes += word(externalCount);
        if (version >= 6) bytes += std::string("buffered") + '\0';
        if (version >= 5) bytes += std::string(16, 'g') + word(0);
        bytes += external + '\0';
        if (version >= 5) bytes += std::string("trailer") + '\0';
        return bytes;
    }

    // The header is big-endian and the node little-endian regardless of `endianness`, which
    // affects only the metadata. The metadata comes last, so an object that is declared too long
    // runs into it.
    std::string Pack() const {
        const auto little = [](uint32_t value) { return Integer(value, 4, false); };
        const auto big = [](size_t value) { return Integer(value, 4, true); };
        // The name "abc", the value 42, a link to object 7 of the first external file, four null references.
        const std::string node = little(3) + "abc" + '\0' + little(42) + little(1) + little(7) + std::string(32, '\0');
        const std::string metadata = Metadata();
        return big(metadataSize.value_or(metadata.size())) + big(12 + node.size() + metadata.size() + fileSizeError) +
               big(version) + node + metadata;
    }
};

/// Stores a structure with a member of this type.
template <class Number, bool isAligned = false>
class Crate final : public Node {
    VEXIL_CLASS_WITH_ID(Crate, Node, ClassID{192}, false)

    void VirtualTransferTypeTree(TypeTreeTransfer& transfer) override {
        // A local pair will do, because a type tree describes the fields and not their values.
        std::pair<int32_t, Number> contents;
        transfer.BeginField("Base", "Crate", this, kMetaNone);
        transfer.Transfer(contents, "contents");
        if (isAligned) transfer.Align();
        transfer.EndField();
    }
};

class SerializedFiles : public AssetFixture {
protected:
    /// Replaces the file "packed" and answers whether it opens.
    bool Open(const std::string& bytes) {
        // Objects and file are let go before the bytes are replaced, so nothing old can answer for
        // the new file. The log is cleared last, so later checks see only what opening and loading
        // report.
        UnloadAllObjects();
        persistent.CloseFile("packed");
        folder.Write("packed", bytes);
        log.Clear();
        return persistent.GetSerializedFile("packed") != nullptr;
    }

    /// Goes on with a later version of the engine.
    template <class Class>
    void ChangeClass() {
        // The objects go first, because they must not outlive the registration of their class.
        UnloadAllObjects();
        Object::CleanupAllClasses();
        UseClass<Class>();
        Object::RegisterAllClassesAndBuildMatrix();
    }

    bool OpenStream(const std::string& bytes, size_t baseOffset) {
        const uint8_t* const block = reinterpret_cast<const uint8_t*>(bytes.data());
        // The whole stream is passed as one block by address, and baseOffset says where in it the
        // file begins.
        return persistent.OpenSerializedFileFromCache("Stream", {&block, 1}, bytes.size(), baseOffset);
    }
};

TEST_F(SerializedFiles, HandPackedFilesLoad) {
    const PackedFile files[] = {
        {},
        {.version = 7},
        {.longPathIDs = true},
        // A type-tree flag lifts the version check, which lets the older layouts be seen.
        {.version = 6, .typeTreeFlag = 1},
        {.version = 5, .typeTreeFlag = 1},
        {.version = 0, .typeTreeFlag = 1},
    };
    for (const PackedFile& file : files) {
        SCOPED_TRACE(&file - files);
        ASSERT_TRUE(Open(file.Pack()));
        const Node* node = Load("packed", 5);
        ASSERT_TRUE(node);
        EXPECT_EQ(node->GetName(), "abc");
        EXPECT_EQ(node->value, 42);
        EXPECT_EQ(persistent.GetSerializedFile("packed")->GetHighestPathID(), 5);
        // The link stores file 1 and object 7; file 1 is the first external, "other".
        EXPECT_EQ(node->link.GetInstanceID(), IDOf("other", 7));
        EXPECT_EQ(node->owned.GetInstanceID(), 0);
        // A file with a type-tree flag logs one message that names it, the others log none, so the
        // flag doubles as the expected count.
        EXPECT_EQ(log.Count("Filename"), static_cast<int>(file.typeTreeFlag)) << log.Text();
    }
}

// Some cases are off by the least amount: an object size of 53 reaches one byte into the metadata,
// and a second external is counted but not stored. Version 6 has no field for the engine version,
// which is why its message shows none.
TEST_F(SerializedFiles, UnfitFilesAreRefused) {
    const std::pair<PackedFile, const char*> cases[] = {
        {{.version = 1}, ""},
        {{.version = 9}, ""},
        {{.version = 6}, "Expected version: 9.4.0k2. Actual version: ."},
        {{.endianness = 2}, ""},
        {{.engineVersion = "9.4.0k1"}, "Actual version: 9.4.0k1."},
        {{.platform = 8}, "created for another build target"},
        {{.objectCount = 0x7FFFFFFF}, ""},
        {{.objectSize = 53}, ""},
        {{.objectSize = 0x7FFFFFFF}, ""},
        {{.externalCount = 2}, ""},
        {{.externalCount = 0xFFFFFFFF}, ""},
        {{.metadataSize = 0}, ""},
        {{.metadataSize = 0xFFFFFFFF}, ""},
        {{.fileSizeError = 1}, ""},
        {{.fileSizeError = -1}, ""},
    };
    for (const auto& testCase : cases) {
        EXPECT_FALSE(Open(testCase.first.Pack())) << &testCase - cases;
        EXPECT_TRUE(log.Contains(testCase.second) && log.Contains("is not a valid data file")) << log.Text();
    }
    // Without objects there is nothing that could be misread, so a foreign engine version is
    // accepted.
    EXPECT_TRUE(Open(PackedFile{.engineVersion = "any", .objectCount = 0}.Pack()));
}

TEST_F(SerializedFiles, DataThatWasBuiltForOtherFieldsIsRefusedByName) {
    AddNode("packed", "node");
    const std::vector<uint8_t> bytes = writer.ToBytes("packed");
    const std::string file(bytes.begin(), bytes.end());
    EXPECT_TRUE(Open(file));

    ChangeClass<StandIn<Node::kClassID, NamedObject>>();  // It has fewer fields.
    EXPECT_FALSE(Open(file));
    EXPECT_TRUE(log.Contains("packed\" can not be loaded because it was built for other stored fields of StandIn."));
    // The same bytes must also be refused when they arrive as a stream.
    EXPECT_FALSE(OpenStream(file, 0));
    EXPECT_TRUE(log.Contains("\"Stream\" can not be loaded"));
}

TEST_F(SerializedFiles, AnotherStructureOrAlignmentIsAChangeToo) {
    ChangeClass<Crate<int32_t>>();
    writer.Add("packed", CreateObject<Crate<int32_t>>());
    const std::vector<uint8_t> bytes = writer.ToBytes("packed");
    const std::string file(bytes.begin(), bytes.end());
    EXPECT_TRUE(Open(file));
    // A float takes the same four bytes as an int32_t, so only the recorded type reveals the
    // change.
    ChangeClass<Crate<float>>();
    EXPECT_FALSE(Open(file));
    ChangeClass<Crate<int32_t, true>>();
    EXPECT_FALSE(Open(file));
}

TEST_F(SerializedFiles, ObjectsThatDoNotFitTheirClassAreReported) {
    // The metadata is read in its own byte order, so the file opens; the object's data is not
    // converted, and the node keeps its default value.
    ASSERT_TRUE(Open(PackedFile{.endianness = 1, .longPathIDs = true}.Pack()));
    EXPECT_EQ(Load("packed", 5)->value, 0) << "no class reads big-endian data";
    EXPECT_TRUE(log.Contains("position - byteStart != info.byteSize"));

    // The value occupies bytes 8 to 11 of the node, so a size of 10 cuts through it.
    ASSERT_TRUE(Open(PackedFile{.objectSize = 10}.Pack()));
    EXPECT_EQ(Load("packed", 5)->value, 0);
    EXPECT_TRUE(log.Contains("is corrupted!"));

    // No class is registered under this ID. The file itself still opens, and only its object is
    // unavailable.
    ASSERT_TRUE(Open(PackedFile{.classID = 60000}.Pack()));
    EXPECT_FALSE(persistent.IsObjectAvailable(IDOf("packed", 5)));
    EXPECT_FALSE(Load("packed", 5));
    EXPECT_TRUE(log.Contains("Could not produce class with ID 60000"));
}

TEST_F(SerializedFiles, BuiltinResourcesOfAnyVersionLoadWithAllHideFlags) {
    persistent.SetPathRemap(kBuiltinResourcesPath, folder.Write("elsewhere", PackedFile{.engineVersion = "1"}.Pack()));
    // A path keeps its first remap; if the second one counted, the load below would look for a
    // file "ignored".
    persistent.SetPathRemap(kBuiltinResourcesPath, "ignored");
    const Node* node = Load("Library/Vexil Default Resources", 5);
    ASSERT_TRUE(node);
    EXPECT_EQ(node->GetHideFlags(), kHideFlagsAll);
}

TEST_F(SerializedFiles, DownloadsStayOpenAndCannotReachOutsideTheDataFolder) {
    // Two dots inside a name, as in "a..b", are harmless; the names with a slash must all lose
    // their link.
    for (const std::string external : {"other", "a..b", "/etc/passwd", "../other", "a/../../other"}) {
        UnloadAllObjects();
        // Four bytes precede the file, so its own offsets must be counted from 4 and not from the
        // start of the stream.
        const std::string stream = "head" + PackedFile{.external = external}.Pack();
        ASSERT_TRUE(OpenStream(stream, 4));
        EXPECT_FALSE(OpenStream(stream, stream.size() + 1));
        // Clearing out unused files must spare a stream. It is asked for in lower case although it
        // was opened as "Stream", so case does not matter.
        persistent.UnloadUnusedFiles();
        EXPECT_TRUE(persistent.IsStreamLoaded("stream"));
        EXPECT_EQ(Load("stream", 5)->link.GetInstanceID() != 0, external.find('/') == std::string::npos) << external;
        persistent.CloseFile("stream");
        EXPECT_FALSE(persistent.IsStreamLoaded("stream"));
    }
}

TEST_F(SerializedFiles, CutAndMutatedFilesNeverCrash) {
    Node* previous = nullptr;
    // Every node links to the one made before it. The first lies in "other", so one link crosses
    // files and two stay within "packed".
    for (int i = 0; i < 4; ++i) {
        Node& node = AddNode(i == 0 ? "other" : "packed", "node", EagerNode::kClassID);
        node.link = std::exchange(previous, &node);
    }
    const std::vector<uint8_t> bytes = writer.ToBytes("packed");
    const std::string whole(bytes.begin(), bytes.end());
    Save();

    // Every shorter beginning of the file must be refused, the empty one included.
    for (size_t length = 0; length < whole.size(); ++length) EXPECT_FALSE(Open(whole.substr(0, length)));

    // The fixed seed makes each run alter the same bytes, so a failure can be repeated.
    std::minstd_rand random(1);
    int loaded = 0;
    for (int round = 0; round < 2000; ++round) {
        std::string mutated = whole;
        for (int i = 0; i < 3; ++i) mutated[random() % mutated.size()] = static_cast<char>(random());
        if (!Open(mutated)) continue;
        for (const int32_t pathID : persistent.GetSerializedFile("packed")->GetAllLoadablePathIDs()) {
            loaded += Load("packed", pathID) != nullptr;
        }
    }
    // Guards the test itself: if nearly all altered files were refused, hardly any object would be
    // read and the loop would prove little.
    EXPECT_GT(loaded, 1000);
}

}  // namespace
}  // namespace vexil
