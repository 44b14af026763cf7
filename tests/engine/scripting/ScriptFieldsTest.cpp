/*
 * Checks how the fields of scripts are written, read, searched and described, and that data with
 * another layout is refused. Most tests take a script from a ScriptTestEngine, write it to bytes,
 * alter some of them, read them back and compare the words that WriteFields returns. The others
 * run the same fields through a reference search, a type tree or a textual description, and the
 * last one sends a whole file through a PersistentManager.
 */
#include <gmock/gmock.h>
#include <malloc.h>

#include <bit>
#include <cstring>

#include "engine/assets/PersistentManager.h"
#include "engine/assets/TransferUtility.h"
#include "engine/assets/loading/PreloadHooks.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/scripts/ScriptFields.h"
#include "engine/transfer/PPtrRemapTransfer.h"
#include "engine/transfer/TypeTree.h"
#include "tests/base/TemporaryFolder.h"
#include "tests/support/ScriptTestEngine.h"
#include "tools/writer/DataFolderWriter.h"

namespace vexil {
namespace {

using testing::ElementsAreArray;

/// The game object, the enabled flag, the script and the empty name.
constexpr size_t kOwnWords = 6;
// A float is compared by its bits, so that it can stand in one list with the integers.
constexpr uint32_t kOne = std::bit_cast<uint32_t>(1.0f);

// Returns what is stored after the part that each behaviour has. That part is 2 + 1 + 2 + 1 words,
// as a reference takes two. The object must store at least these six words, and bytes beyond the
// last full word would be dropped.
std::vector<uint32_t> WriteFields(MonoBehaviour& script) {
    std::vector<uint8_t> bytes;
    WriteObjectToVector(script, bytes);
    std::vector<uint32_t> words(bytes.size() / sizeof(uint32_t));
    std::memcpy(words.data(), bytes.data(), words.size() * sizeof(uint32_t));
    return {words.begin() + kOwnWords, words.end()};
}

TEST(ScriptFields, AreStoredInDeclarationOrderWithTheBaseFirst) {
    ScriptTestEngine engine;
    // A lone flag or byte fills a whole word, while the bytes of an array are packed and padded at
    // the end: 0x00010001 holds true, false, true, false, with the lowest byte first, and the
    // fifth flag has the next word. A list stores its count of three, not its room for eight.
    const uint32_t expected[] = {
        1, 1,          2,    3,                                         // inherited, flag, number, small
        5, 0x00010001, 1,                                               // five flags, padded
        3, 0,          0,    0, 0, 0, 0, 0, 0, kOne,                    // three points of a list with room for eight
        0, kOne,       0,    0, 0, 0, 0, 0, 0, 0,    0, 0, 0, 0, 0, 0,  // the matrix, by rows
        5, 0x64636261, 0x65,                                            // "abcde"
        0,                                                              // null
    };
    EXPECT_THAT(WriteFields(engine.AddScript("StoredLayout")), ElementsAreArray(expected));
    // The field of this type has no word in the list above; it is reported instead, and only once.
    EXPECT_EQ(engine.log.Count("Unsupported enum type: notOddEnums"), 1);
}

TEST(ScriptFields, EveryTrueIsReadAsTheSame) {
    ScriptTestEngine engine;
    MonoBehaviour& script = engine.AddScript("StoredLayout");
    const std::vector<uint32_t> fields = WriteFields(script);
    std::vector<uint8_t> bytes;
    WriteObjectToVector(script, bytes);
    for (const size_t word : {1, 5}) {  // The flag, and the first of five.
        // The lowest byte comes first, so this is the flag itself. Word 5 starts at byte (6 + 5) *
        // 4 = 44.
        uint8_t& flag = bytes[(kOwnWords + word) * sizeof(uint32_t)];
        ASSERT_EQ(flag, 1);
        // Any value but 0 means true, yet it has to become 1 in memory, or it would be written
        // back as 3.
        flag = 3;
    }
    ReadObjectFromVector(script, bytes);
    EXPECT_EQ(WriteFields(script), fields);
}

TEST(ScriptFields, AnObjectThatTheConstructorHasPassedOnIsReadIntoOnce) {
    ScriptTestEngine engine;
    MonoBehaviour& boat = engine.AddScript("Gunboat");
    std::vector<uint8_t> bytes;
    WriteObjectToVector(boat, bytes);
    std::vector<uint32_t> fields{30, 20, 1, 9, 2, 10, 40};  // A sight and its spare, a range, and two more sights.
    // The seven words go over the stored ones in place, so a new Gunboat must store at least that
    // many.
    std::memcpy(&bytes[kOwnWords * sizeof(uint32_t)], fields.data(), fields.size() * sizeof(uint32_t));
    MonoBehaviour& other = engine.AddScript("Gunboat");
    ReadObjectFromVector(other, bytes);
    EXPECT_EQ(WriteFields(other), fields);
    CallMethodByName(other.GetInstance(), "Aim");
    // Aim has raised the first sight from 30 to 31 and added 31 to the list that held only 9,
    // whose count is now 2. The spare and the last two sights stay as they were read.
    EXPECT_THAT(WriteFields(other), ElementsAreArray({31, 20, 2, 9, 31, 2, 10, 40}));
}

TEST(ScriptFields, ReadingThemLeavesNoMemoryBehind) {
    ScriptTestEngine engine;
    MonoBehaviour& script = engine.AddScript("Till");
    std::vector<uint8_t> bytes;
    WriteObjectToVector(script, bytes);
    // Returns the bytes of the heap that are in use after the reads.
    const auto read = [&](int times) {
        for (int i = 0; i < times; ++i) ReadObjectFromVector(script, bytes);
        return mallinfo2().uordblks;
    };
    // The first hundred reads let caches and pools fill, so that only a steady growth counts. A
    // loss of 20 bytes in each of the 5000 reads would already reach the limit.
    const size_t before = read(100);
    EXPECT_LT(read(5000), before + 100'000);
}

TEST(ScriptFields, NestingEndsAtDepthEight) {
    ScriptTestEngine engine;
    // Only the classes at the depths 1, 3, 5 and 7 hold a value.
    EXPECT_THAT(WriteFields(engine.AddScript("EndlessNesting")), ElementsAreArray({1, 1, 1, 1}));
}

TEST(ScriptFields, ASearchOfCellsThatKnowEachOtherIsShortAndMissesNothing) {
    ScriptTestEngine engine;
    MonoBehaviour& maze = engine.AddScript("Maze");
    struct Seen final : GenerateIDFunctor {
        InstanceID GenerateInstanceID(InstanceID id, MetaFlags) override {
            ids.push_back(id);
            // Handing back the same ID changes no reference; the functor only collects what the
            // search comes across.
            return id;
        }
        std::vector<InstanceID> ids;
    } seen;
    PPtrRemapTransfer search(seen, kTransferAssetCollection, /*writeBack=*/false);
    maze.VirtualTransferRemap(search);
    EXPECT_THAT(seen.ids, testing::Contains(maze.GetInstanceID()));
    // A search that followed every path anew would multiply its visits with each level of nesting.
    EXPECT_LT(seen.ids.size(), 100);
}

TEST(ScriptFields, TheTypeTreeNamesEachKind) {
    ScriptTestEngine engine;
    TypeTree tree;
    GenerateTypeTree(engine.AddScript("Hold"), tree);

    // The names depend on the kind of the elements: an array of references is a vector, while an
    // array of Cargo bears the name Cargo, like the single one, and only its elements are called
    // Generic Mono.
    const std::pair<const char*, const char*> expected[] = {
        {"weight", "double"},
        {"layers", "BitField"},
        {"names.Array.data", "string"},
        {"peers", "vector"},
        {"peers.Array.data", "PPtr<$Hold>"},
        {"single", "Cargo"},
        {"cargo", "Cargo"},
        {"cargo.Array.data", "Generic Mono"},
        {"cargo.Array.data.anchor.m_PathID", "SInt32"},
    };
    for (const auto& [path, type] : expected) {
        const TypeTree* node = FindTypeTreeNodeByPath(tree, path);
        ASSERT_TRUE(node) << path;
        EXPECT_EQ(node->type, type);
        EXPECT_TRUE(node->metaFlags & kMetaSimple) << path;
    }
}

TEST(ScriptFields, AReferenceToAnObjectOfAnotherClassReadsAsNull) {
    ScriptTestEngine engine;
    MonoBehaviour& hold = engine.AddScript("Hold");
    const auto readAsLastField = [&](const Object& target) {
        std::vector<uint8_t> bytes;
        WriteObjectToVector(hold, bytes);
        const InstanceID id = target.GetInstanceID();
        // The last field is a reference of two words with the ID in the first, so the ID starts
        // eight bytes before the end. The second word stays as it was written.
        std::memcpy(&*(bytes.end() - 2 * sizeof(id)), &id, sizeof(id));
        ReadObjectFromVector(hold, bytes);
        return GetCachedNativePointer(FieldNamed<MonoObject*>(hold.GetInstance(), "outside"));
    };
    // The field takes a game object but not a script, although both IDs belong to living objects.
    EXPECT_EQ(readAsLastField(*hold.GetGameObject()), hold.GetGameObject());
    EXPECT_EQ(readAsLastField(hold), nullptr);
}

TEST(ScriptFields, AnAbsurdCountOfEmptyElementsIsCorruption) {
    ScriptTestEngine engine;
    MonoBehaviour& pocket = engine.AddScript("Pocket");
    std::vector<uint8_t> bytes;
    WriteObjectToVector(pocket, bytes);
    // The only field is a list, and this is the highest byte of its count, which becomes at least
    // 0x7F000000, over two billion. Empty elements take no bytes, so the data that is left sets no
    // bound to the count.
    bytes.back() = 0x7F;
    ReadObjectFromVector(pocket, bytes);
    EXPECT_THAT(WriteFields(pocket), ElementsAreArray({0}));
    EXPECT_TRUE(engine.log.Contains("is corrupted!"));
}

TEST(ScriptFields, TheirLayoutChangesWithWhatIsStored) {
    ScriptTestEngine engine;
    const auto describe = [&](const char* name) { return DescribeStoredFields(GetTestScript(name).GetClass()); };
    const std::string sailor = describe("Sailor");
    EXPECT_EQ(describe("SailorWithOtherCode"), sailor);
    for (const char* name : {"SailorInOtherOrder", "SailorWithOtherNumbers", "SailorWithOtherCargo"}) {
        EXPECT_NE(describe(name), sailor) << name;
    }
    // A number before a name is the place of a class in this list, where each class ends with a
    // semicolon. The script itself, 0, has a ping of class 1; class 1 has a value and a pong of
    // class 2; class 2 has a ping of class 1 again. A cycle is therefore described once and not
    // unrolled.
    EXPECT_EQ(describe("EndlessNesting"), "1 ping,;int value,2 pong,;1 ping,;");
    EXPECT_THAT(describe("StoredLayout"),
                testing::StartsWith("int inherited,UInt8 flag,int number,UInt8 small,UInt8[] "));

    const auto& describeByName = GetPreloadHooks().describeScriptFields;
    // The class is looked up with its namespace, and nothing comes back for the bare name.
    EXPECT_TRUE(describeByName("VexilEngine.GUISkin"));
    EXPECT_FALSE(describeByName("GUISkin"));
}

TEST(ScriptFields, DataThatWasBuiltForOtherFieldsIsRefusedByTheScriptsName) {
    ScriptTestEngine engine;
    PersistentManager persistent;
    const TemporaryFolder folder;
    DataFolderWriter writer;
    MonoBehaviour& hold = engine.AddScript("Hold");
    writer.Add("file", *hold.GetGameObject());
    writer.Add("file", *hold.GetGameObject()->FindComponent<Transform>());
    writer.Add("file", *hold.GetScript());
    writer.Add("file", hold);

    const std::vector<uint8_t> bytes = writer.ToBytes("file");
    std::string file(bytes.begin(), bytes.end());
    // The untouched file has to pass first; otherwise the refusal below could have another cause
    // than the changed digit.
    EXPECT_TRUE(persistent.GetSerializedFile(folder.Write("fitting", file))) << engine.log.Text();
    char& lastDigit = file[file.size() - 2];
    lastDigit = lastDigit == '0' ? '1' : '0';
    EXPECT_FALSE(persistent.GetSerializedFile(folder.Write("changed", file)));
    EXPECT_TRUE(engine.log.Contains("it was built for other stored fields of Hold. Build its data again."));
}

}  // namespace
}  // namespace vexil
