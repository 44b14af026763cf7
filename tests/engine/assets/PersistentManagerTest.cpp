/*
 * Follows objects from files on disk into memory through references, instance IDs and path IDs.
 * Tests add objects, call Save so that only files remain, and then load by file name and path ID.
 * A reference holds an instance ID, and finds or loads its object when it is dereferenced. Two
 * tests work below that level, on the tables that turn a file and a path ID into an instance ID
 * and back.
 */
#include <filesystem>

#include "engine/assets/AssetBundle.h"
#include "engine/assets/BuiltinResourceTable.h"
#include "engine/assets/BuiltinResources.h"
#include "engine/assets/ResourceManager.h"
#include "engine/assets/files/FileReferences.h"
#include "tests/engine/assets/AssetFixture.h"

namespace vexil {
namespace {

using testing::ElementsAre;
using Persistence = AssetFixture;

TEST_F(Persistence, AReferenceLoadsItsTargetOnFirstUse) {
    Node& target = AddNode("Shared", "target");
    AddNode("level", "first").link = &target;
    AddNode("level", "second").link = &target;
    Save();
    persistent.SetMinimumInstanceIDs();

    const Node* first = Load("level", 1);
    EXPECT_EQ(first->GetInstanceID(), 10002);
    EXPECT_TRUE(first->IsPersistent() && first->isChecked);
    EXPECT_EQ(first->awakeMode, AwakeMode::kLoaded);
    // Comparing references loads nothing, so the file of the target is still closed below. LEVEL
    // finds the file level, as the case of letters does not count here.
    EXPECT_EQ(first->link, Load("LEVEL", 2)->link);
    EXPECT_FALSE(persistent.IsFileOpen("shared"));

    EXPECT_EQ(first->link->GetName(), "target");
    EXPECT_EQ(persistent.GetPathNameOfObject(first->link.GetInstanceID()), "Shared");
    EXPECT_EQ(persistent.GetClassIDFromPathAndFileID("shared", 1), Node::kClassID);
    EXPECT_EQ(persistent.GetClassIDFromPathAndFileID("shared", 2), ClassID::kUndefined);
    EXPECT_FALSE(Load("missing", 1));
    EXPECT_EQ(log.Text(), "");

    persistent.UnloadUnusedFiles();
    EXPECT_EQ(log.Text(),
              "Unloading 2 Unused Serialized files (Serialized files now loaded: 0 / Dirty serialized files: 0)\n");
}

// The reference spells the file LEVEL1, while the disk has level1. Its first lookup fails, and
// this must not be remembered: once the file has been opened by its true name, the same reference
// finds it.
TEST_F(Persistence, AReferenceInOtherLettersDoesNotHideAFile) {
    AddNode("package", "node").link = &AddNode("LEVEL1", "target");
    Save();
    std::filesystem::rename(folder / "LEVEL1", folder / "level1");

    const Node* node = Load("package", 1);
    EXPECT_FALSE(node->link.Dereference());
    EXPECT_TRUE(Load("level1", 1));
    EXPECT_TRUE(node->link.Dereference());
}

TEST_F(Persistence, UnloadedObjectsComeBackAndDeletedOnesDoNot) {
    AddNode("assets", "node").value = 1;
    Save();
    const PPtr<Node> reference = Load("assets", 1);
    UnloadAllObjects();
    persistent.CloseFile("assets");

    // Loads the object again, with its file reopened. The new value lives in memory only, and the
    // reload brings back 1.
    reference->value = 2;
    EXPECT_TRUE(persistent.ReloadFromDisk(*reference.Dereference()));
    EXPECT_EQ(reference->value, 1);

    // Deleting, unlike unloading, is for good: neither the reference nor the path ID gives the
    // object any more.
    Object::DeleteObject(reference.Dereference());
    EXPECT_FALSE(reference.Dereference());
    EXPECT_FALSE(persistent.IsObjectAvailable(IDOf("assets", 1)));
    EXPECT_FALSE(Load("assets", 1));

    EXPECT_FALSE(persistent.ReloadFromDisk(CreateObject<Node>()));
    EXPECT_TRUE(log.Contains("Trying to reload asset from disk that is not stored on disk"));
}

TEST_F(Persistence, ReferencesToNewFilesBecomeExternals) {
    AddNode("level", "node").link = &AddNode("known", "node");
    Save();
    SerializedFileTable files(2);
    Remapper remapper;
    const FileIndex level = files.InsertPathName("level");
    ASSERT_TRUE(files.OpenSerializedFile(level));
    FileReferences references(files, remapper, level);

    // The file has one external, known, so file ID 2 is out of range as yet. Bad input gives 0 or
    // an empty identifier.
    EXPECT_EQ(references.LocalIdentifierToInstanceID({2, 1}), 0);
    EXPECT_EQ(references.LocalIdentifierToInstanceID({-1, 1}), 0);
    EXPECT_EQ(references.InstanceIDToLocalIdentifier(-8), LocalIdentifier());
    // File ID 0 is the file itself, and known has 1 from disk. A new file takes the next number,
    // 2, and keeps it when it comes up again.
    for (const auto& [path, fileID] : {std::pair{"level", 0}, {"new", 2}, {"known", 1}, {"new", 2}}) {
        const InstanceID id = remapper.GetOrCreateInstanceID({files.InsertPathName(path), 9});
        EXPECT_EQ(references.InstanceIDToLocalIdentifier(id), (LocalIdentifier{fileID, 9}));
        EXPECT_EQ(references.LocalIdentifierToInstanceID({fileID, 9}), id);
    }
}

TEST(Remapper, AWindowNumbersOnlyItsOwnPathIDsAndOnlyWhileOpen) {
    Remapper remapper;
    remapper.RaiseHighestInstanceID(100);
    // A huge path ID takes no more room than another.
    ASSERT_TRUE(remapper.OpenWindow(0, {1, 2, 3, 4, INT32_MAX}));
    remapper.RaiseHighestInstanceID(100);
    // IDs go up by 2, by place in the list and not by path ID: the third is 102 + 2 * 3 = 108, and
    // the fifth, INT32_MAX, is 112. Path IDs that are not listed give 0.
    for (const auto& [pathID, id] : {std::pair{3, 108}, {INT32_MAX, 112}, {6, 0}, {0, 0}, {-1, 0}}) {
        EXPECT_EQ(remapper.GetOrCreateInstanceID({0, pathID}), id) << pathID;
    }
    EXPECT_EQ(remapper.GetOrCreateInstanceID({1, 3}), 114);
    EXPECT_EQ(remapper.InstanceIDToSerializedObjectIdentifier(108), (SerializedObjectIdentifier{0, 3}));
    EXPECT_EQ(remapper.InstanceIDToSerializedObjectIdentifier(112), (SerializedObjectIdentifier{0, INT32_MAX}));
    remapper.CloseWindow();
    EXPECT_FALSE(remapper.InstanceIDToSerializedObjectIdentifier(108));

    // Three IDs in steps of 2 do not fit below the limit, so the window fails to open rather than
    // overflow.
    remapper.RaiseHighestInstanceID(INT32_MAX - 7);
    EXPECT_FALSE(remapper.OpenWindow(0, {1, 2, 3}));
}

TEST_F(Persistence, BuiltinResourcesAreFoundByNameAndClass) {
    writer.AddFile(kBuiltinResourcesPath, 10099);
    AddNode(kBuiltinResourcesPath, "material", ClassID::kMaterial);
    AddNode(kBuiltinResourcesPath, "not a shader");
    AddNode(kBuiltinResourcesPath, "font", ClassID::kFont);
    Save();
    persistent.SetPathRemap(kBuiltinResourcesPath, kBuiltinResourcesFileName);
    EXPECT_FALSE(GetBuiltinResource(ClassID::kFont, "Arial.ttf"));

    InitializeBuiltinResources();
    // The nodes bear other names, so a resource is found by the name asked for together with the
    // class: Arial.ttf is a font or a material.
    EXPECT_EQ(GetBuiltinResource(ClassID::kFont, "Arial.ttf")->GetName(), "font");
    EXPECT_EQ(GetBuiltinResource(ClassID::kMaterial, "Arial.ttf")->GetName(), "material");
    EXPECT_FALSE(GetBuiltinResource(ClassID::kMesh, "Arial.ttf"));
    EXPECT_EQ(log.Text(), "");

    EXPECT_FALSE(GetBuiltinResource(ClassID::kShader, "Font.shader"));
    EXPECT_FALSE(GetBuiltinResource(ClassID::kMesh, "Cube.fbx"));
    EXPECT_TRUE(log.Contains("The resource Font.shader could not be loaded from the resource file!"));
    EXPECT_TRUE(log.Contains("The resource Cube.fbx could not"));
}

TEST_F(Persistence, DirectoriesKeepEqualNamesInOrder) {
    auto& resources = CreateObject<ResourceManager>();
    auto& bundle = CreateObject<AssetBundle>();
    writer.Add("main", resources);
    writer.Add("main", bundle);
    for (const char* name : {"first", "second"}) {
        Node& node = AddNode("assets", name);
        resources.AddResource("Sounds/Pop", &node);
        bundle.m_Container.emplace("pop", AssetInfo{3, 4, &node});
    }
    Save();

    // Both directories keep two entries of one name, first before second, through saving and
    // loading, and the path is found in other letters.
    const auto found = PPtr<ResourceManager>(IDOf("main", 1))->FindResourcesByPath("SOUNDS/pop");
    EXPECT_THAT(found, ElementsAre(PPtr<Object>(IDOf("assets", 1)), PPtr<Object>(IDOf("assets", 2))));
    const PPtr<AssetBundle> loaded(IDOf("main", 2));
    EXPECT_TRUE(loaded->IsNoSave());
    EXPECT_EQ(loaded->m_Container.rbegin()->second.asset->GetName(), "second");
    EXPECT_EQ(loaded->m_Container.rbegin()->second.preloadSize, 4);
}

TEST_F(Persistence, TheWriterRefusesDanglingReferencesAndTakenPlaces) {
    // The target was never added to the writer, so it has no place in a file to refer to. Below,
    // path ID 1 of level is already taken by the node.
    AddNode("level", "node").link = &CreateObject<Node>();
    EXPECT_THROW(writer.ToBytes("level"), std::runtime_error);
    EXPECT_THROW(writer.Add("level", 1, CreateObject<Node>()), std::runtime_error);
}

}  // namespace
}  // namespace vexil
