/*
 * Checks which assets and run-time objects a collection of unused assets keeps, and whether what
 * it unloads can be loaded again. The fixture writes a small prefab to a temporary folder,
 * destroys the originals and keeps only references by ID. A fake managed heap decides which script
 * wrappers survive, so a test can hold an object from the script side alone. GetIfLoaded looks
 * without loading, whereas Dereference brings an object back; the checks depend on that
 * difference.
 */
#include <gmock/gmock.h>

#include <set>

#include "engine/assets/AssetClasses.h"
#include "engine/assets/PersistentManager.h"
#include "engine/assets/ResourceManager.h"
#include "engine/object/DefineTransfer.h"
#include "engine/object/ScriptWrapperHandles.h"
#include "engine/object/TextAsset.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/lifetime/GarbageCollectSharedAssets.h"
#include "tests/base/TemporaryFolder.h"
#include "tests/support/TestEngine.h"
#include "tools/writer/DataFolderWriter.h"

namespace vexil {
namespace {

/// Stands in for a script component with one reference field.
class Script final : public Component {
    VEXIL_CLASS_WITH_ID(Script, Component, ClassID::kMonoBehaviour, false)
    VEXIL_DECLARE_TRANSFER()

public:
    PPtr<Object> field;
};

template <class Pass>
void Script::Transfer(Pass& transfer) {
    // The base class goes first, which puts the link to the game object at the start of the stored
    // script. A test below overwrites exactly those bytes.
    Super::Transfer(transfer);
    transfer.Transfer(field, "field");
}

VEXIL_DEFINE_TRANSFER(Script)

/// A managed heap in which a wrapper survives a collection if it has a strong handle or a script holds it.
class FakeHeap final : public ScriptHeap, public ScriptWrapperHandles {
public:
    // The engine reaches the heap through these two global registrations, so the heap must exist
    // before any wrapper is made.
    FakeHeap() {
        SetScriptHeap(this);
        SetScriptWrapperHandles(this);
    }

    void Wrap(Object& object) { object.SetScriptWrapper(WrapperOf(object)); }
    void Hold(Object& object) { held.insert(WrapperOf(object)); }

    std::set<ManagedObject*> held;
    std::vector<std::string> events;

private:
    struct Handle {
        ManagedObject* target;
        bool isWeak;
    };

    // The object's own address serves as its wrapper. It is only compared and passed around here,
    // never followed.
    static ManagedObject* WrapperOf(Object& object) { return reinterpret_cast<ManagedObject*>(&object); }

    // A handle is the position plus one: the first gets 1 and lies at index 0. So 0 is never given
    // out, and GetTarget subtracts one again.
    uint32_t Add(Handle handle) {
        m_Handles.push_back(handle);
        return static_cast<uint32_t>(m_Handles.size());
    }

    uint32_t NewPinnedHandle(ManagedObject* wrapper) override { return Add({wrapper, false}); }
    uint32_t NewWeakHandle(ManagedObject* wrapper) override { return Add({wrapper, true}); }
    ManagedObject* GetTarget(uint32_t handle) override { return m_Handles[handle - 1].target; }
    // The entry stays in the list, because removing it would shift the numbers of later handles.
    void FreeHandle(uint32_t) override {}
    void SetNativePointer(ManagedObject*, Object*) override {}

    // Only weak handles whose target no script holds lose it; strong ones keep theirs.
    void CollectGarbage() override {
        for (Handle& handle : m_Handles) {
            if (handle.isWeak && !held.contains(handle.target)) handle.target = nullptr;
        }
    }

    bool PrepareScriptableObjectUnload(Component&) override {
        events.push_back("disabled");
        return true;
    }

    // A new instance starts without its field values, so the caller has to restore them
    // afterwards.
    void RecreateScriptInstance(Component& script) override {
        events.push_back("recreated");
        static_cast<Script&>(script).field = nullptr;
    }

    std::vector<Handle> m_Handles;
};

class UnusedAssets : public testing::Test {
protected:
    /// Stores a prefab whose script refers to a text; a game object is 1, its script 3, the text 4.
    UnusedAssets() {
        // The file is addressed simply as "assets", which resolves against the current directory.
        SetCurrentDirectory(folder.Path());
        Script& script = SpawnScript();
        TextAsset& text = CreateObject<TextAsset>();
        script.field = &text;
        script.GetGameObject()->DeactivateComponents();

        DataFolderWriter writer;
        // The order of these calls gives the IDs 1 to 4, on which the lookups below and the tests
        // rely.
        writer.Add("assets", *script.GetGameObject());
        writer.Add("assets", *script.FindComponent<Transform>());
        writer.Add("assets", script);
        writer.Add("assets", text);
        writer.WriteTo(folder.Path());
        // The originals must go, so that whatever the tests see later was read from the file.
        DestroyObjectWithChecks(script.GetGameObject());
        Object::DeleteObject(&text);

        // Setting an ID loads nothing; the object is read when the reference is first
        // dereferenced.
        prefab.SetInstanceID(persistent.GetInstanceIDFromPathAndFileID("assets", 1));
        prefabScript.SetInstanceID(persistent.GetInstanceIDFromPathAndFileID("assets", 3));
        asset.SetInstanceID(persistent.GetInstanceIDFromPathAndFileID("assets", 4));
    }

    Script& SpawnScript() {
        Script& script = CreateObject<Script>();
        engine.CreateGameObject().AddComponentInternal(script);
        return script;
    }

    void LoadAll() { ASSERT_TRUE(prefab.Dereference() && prefabScript.Dereference() && asset.Dereference()); }

    // Members are built in this order and destroyed in reverse, so the folder, the heap and the
    // persistent manager are there before the engine starts and outlast it.
    TemporaryFolder folder;
    FakeHeap heap;
    PersistentManager persistent;
    TestEngine engine{[] {
        UseAssetClasses();
        UseClass<Script, TextAsset>();
    }};
    PPtr<GameObject> prefab;
    PPtr<Script> prefabScript;
    PPtr<TextAsset> asset;
};

TEST_F(UnusedAssets, AssetsThatTheSceneReachesStayAndTheRestLoadsAgainOnDemand) {
    Script& user = SpawnScript();
    // This field is the only thing in the scene that leads to the prefab; the script and the text
    // are reached through it.
    user.field = prefab.Dereference();
    GetResourceManager().AddResource("text", asset.Dereference());
    LoadAll();
    GarbageCollectSharedAssets();
    EXPECT_TRUE(prefab.GetIfLoaded() && prefabScript.GetIfLoaded() && asset.GetIfLoaded());
    EXPECT_TRUE(engine.log.Contains("\nUnloading 0 unused Assets to reduce memory usage."));

    // Now nothing reaches the prefab, and four objects go: game object, transform, script and
    // text. The resource manager still lists the text, but that does not keep it.
    user.field = nullptr;
    GarbageCollectSharedAssets();
    EXPECT_FALSE(prefab.GetIfLoaded() || prefabScript.GetIfLoaded() || asset.GetIfLoaded());
    EXPECT_TRUE(engine.log.Contains("\nUnloading 4 unused Assets"));
    EXPECT_FALSE(persistent.IsFileOpen("assets"));
    // The file was closed, so this has to open it again and restore the links between the objects.
    EXPECT_EQ(prefab->FindComponent<Script>()->field.Dereference(), asset.Dereference());
}

TEST_F(UnusedAssets, AStoredTransformStaysWhileTheSceneHangsFromIt) {
    auto& stored = CreateObject<Transform>();
    stored.SetPersistent(true);
    const PPtr<Transform> parent = &stored;
    // Only the child's link to its parent leads to the stored transform, as no script refers to
    // it.
    engine.CreateGameObject("child", &stored);
    GarbageCollectSharedAssets();
    EXPECT_TRUE(parent.GetIfLoaded());
}

TEST_F(UnusedAssets, AnAssetStaysForAsLongAsAScriptHoldsIt) {
    heap.Wrap(*asset.Dereference());
    heap.Hold(*asset.Dereference());
    GarbageCollectSharedAssets();
    ASSERT_TRUE(asset.GetIfLoaded());
    EXPECT_TRUE(asset->GetScriptWrapper());

    // With nobody holding the wrapper, the weak handle loses its target in the next collection,
    // and the asset goes with it.
    heap.held.clear();
    GarbageCollectSharedAssets();
    EXPECT_FALSE(asset.GetIfLoaded());
}

TEST_F(UnusedAssets, APrefabHeldOnlyByAScriptGetsItsScriptInstancesBackAndKeepsTheirAssets) {
    LoadAll();
    prefabScript->field = nullptr;  // The instance is lost before its fields can be followed.
    heap.Wrap(*prefab.Dereference());
    heap.Wrap(*prefabScript.Dereference());
    // Only the game object's wrapper is held. The script's wrapper is lost in the collection, so
    // its instance must be created anew and its field read back from the file, which in turn keeps
    // the text.
    heap.Hold(*prefab.Dereference());
    GarbageCollectSharedAssets();
    EXPECT_THAT(heap.events, testing::ElementsAre("recreated"));
    EXPECT_EQ(prefabScript.GetIfLoaded()->field.Dereference(), asset.GetIfLoaded());
    EXPECT_TRUE(asset.GetIfLoaded());
}

TEST_F(UnusedAssets, AScriptThatIsReadAgainWithoutItsPrefabLeavesIt) {
    LoadAll();
    heap.Wrap(*prefab.Dereference());
    heap.Wrap(*prefabScript.Dereference());
    heap.Hold(*prefab.Dereference());

    // A component begins with the link to its game object.
    std::string bytes;
    ASSERT_TRUE(ReadStringFromFile(bytes, "assets"));
    // Index 2 is the script, the third object stored. Eight zero bytes replace the file number and
    // the ID of its link, four bytes each, which makes the link null.
    folder.Write("assets",
                 bytes.replace(persistent.GetSerializedFile("assets")->GetObjects()[2].byteStart, 8, 8, '\0'));
    // The file is closed so that the next read sees the changed bytes.
    persistent.CloseFile("assets");

    GarbageCollectSharedAssets();
    // The script no longer names this game object as its own, so only the transform is left.
    EXPECT_EQ(prefab.GetIfLoaded()->GetComponentCount(), 1u);
}

TEST_F(UnusedAssets, ObjectsMadeAtRunTimeGoUnlessTheyAreNoSave) {
    // A script without a game object counts as a scriptable object, which is told to disable
    // itself before it is unloaded.
    const PPtr<Script> scriptObject = &CreateObject<Script>();
    const PPtr<TextAsset> loose = &CreateObject<TextAsset>();
    const PPtr<Script> noSave = &CreateObject<Script>();
    noSave->SetHideFlags(kHideFlagNoSave);
    // Nothing else refers to this text, so it survives only through the field of the script that
    // is kept.
    noSave->field = &CreateObject<TextAsset>();
    GarbageCollectSharedAssets();
    EXPECT_THAT(heap.events, testing::ElementsAre("disabled"));
    EXPECT_FALSE(scriptObject.Dereference() || loose.Dereference());
    EXPECT_TRUE(noSave.Dereference() && noSave->field.Dereference());
}

}  // namespace
}  // namespace vexil
