/*
 * Exercises the helpers that run over an object's fields: describing them in a type tree, copying,
 * remapping references and collecting the objects reached, and then the queue that awakens loaded
 * objects. The tests build small graphs of nodes, in memory or saved to a file, and compare the
 * references afterwards.
 */
#include "engine/assets/TransferUtility.h"

#include "engine/assets/loading/LoadedObjectAwakeQueue.h"
#include "engine/transfer/TypeTree.h"
#include "tests/engine/assets/AssetFixture.h"

namespace vexil {
namespace {

using testing::ElementsAre;
using ObjectPasses = AssetFixture;

TEST_F(ObjectPasses, TypeTreesLocateFieldsInEveryObjectOfTheClass) {
    TypeTree tree;
    GenerateTypeTree(CreateObject<Node>(), tree);
    EXPECT_EQ(tree.name + " " + tree.type, "Base Node");
    EXPECT_EQ(FindTypeTreeNodeByPath(tree, "link")->type, "PPtr<Node>");
    Node& other = CreateObject<Node>();
    // The offset was taken from one object and is applied to another, which works only if it
    // counts from the start of the object.
    EXPECT_EQ(reinterpret_cast<char*>(&other) + FindTypeTreeNodeByPath(tree, "value")->byteOffset,
              reinterpret_cast<char*>(&other.value));
}

TEST_F(ObjectPasses, ACopyRefersToTheSameObjectsAsItsSource) {
    Node& source = CreateObject<Node>();
    source.value = 7;
    source.link = &source;
    Node& copy = CreateObject<Node>();
    copy.SetHideFlags(kHideFlagNoSave);
    CopySerialized(source, copy);
    // The link still points to the source and is not redirected to the copy. The hide flags set
    // before are overwritten with the source's 0.
    EXPECT_EQ(std::tuple(copy.value, copy.link.Dereference(), copy.GetHideFlags()), std::tuple(7, &source, 0u));
    EXPECT_EQ(copy.awakeMode, AwakeMode::kCreated);

    // Four zero bytes are just the length of an empty name, so the data runs out at the next
    // field.
    ReadObjectFromVector(copy, {0, 0, 0, 0});
    EXPECT_TRUE(log.Contains("Error while reading serialized data."));
}

TEST_F(ObjectPasses, RemappingFollowsTheFlagsOfFieldAndCaller) {
    const InstanceID mapped = -2, copy = -4, unmapped = -6, stored = IDOf("assets", 1);
    const auto remap = [&](InstanceID target, RemapFlags flags) {
        Node& node = CreateObject<Node>();
        // All four fields start with the same target, so the differences in the result come from
        // the flags of each field. "kept" is never changed, "cleared" is emptied when cloning, and
        // "parent" survives only if the map contains its target.
        node.link = node.kept = node.cleared = node.parent = PPtr<Node>(target);
        RemapPPtrsInObject(node, {{RemapPair{mapped, copy}}}, flags);
        return std::vector{node.link.GetInstanceID(), node.kept.GetInstanceID(), node.cleared.GetInstanceID(),
                           node.parent.GetInstanceID()};
    };
    EXPECT_THAT(remap(mapped, kRemapCloning), ElementsAre(copy, mapped, 0, copy));
    EXPECT_THAT(remap(mapped, kRemapNone), ElementsAre(copy, mapped, copy, copy));
    EXPECT_THAT(remap(unmapped, kRemapCloning), ElementsAre(unmapped, unmapped, 0, 0));
    EXPECT_THAT(remap(unmapped, kRemapDropUnstored), ElementsAre(0, unmapped, 0, 0));
    EXPECT_THAT(remap(stored, kRemapDropUnstored), ElementsAre(stored, stored, stored, 0));
}

TEST_F(ObjectPasses, CollectingFollowsStrongReferencesThroughFilesAndCycles) {
    Node& first = AddNode("assets", "first");
    Node& second = AddNode("assets", "second");
    // The two own each other, so collecting must notice what it has already visited. The third
    // node hangs from a plain link, which is not followed.
    first.owned = &second;
    second.owned = &first;
    second.link = &AddNode("assets", "only linked");
    Save();

    std::set<InstanceID> collected;
    CollectPPtrs(*Load("assets", 1), collected);
    EXPECT_THAT(collected, ElementsAre(IDOf("assets", 1), IDOf("assets", 2)));
}

TEST_F(ObjectPasses, TheAwakeQueueKeepsOrSortsItsOrderAndSkipsTheDead) {
    LoadedObjectAwakeQueue queue;
    for (const char* name : {"a", "b", "c"}) queue.Add(AddNode("unsaved", name));
    const PPtr<Node> victim = &AddNode("unsaved", "victim", ClassID::kComponent);
    queue.Add(*victim.Dereference());
    // The first awakening deletes the victim while it is still queued, so both passes have to skip
    // it.
    Node::onAwake = [&](Node&) { Object::DeleteObject(victim.Dereference()); };

    queue.AwakeAll(AwakeMode::kCreated);
    queue.AwakeAllSorted(AwakeMode::kCreated);
    EXPECT_THAT(Node::awakeOrder, ElementsAre("a", "b", "c", "c", "b", "a")) << "run-time IDs count down";
}

}  // namespace
}  // namespace vexil
