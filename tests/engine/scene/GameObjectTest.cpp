/*
 * Checks how game objects and their components live, are found, copied, stored and destroyed,
 * above all when a handler changes the scene in the middle of an operation. Spawn() makes a game
 * object with a Probe, whose handlers can be replaced through its map of functions and whose
 * journal records the events it got. A typical test sets up such handlers, starts one operation,
 * and then compares the journal, the links between transforms, the number of objects or the log.
 */
#include "engine/assets/TransferUtility.h"
#include "engine/object/TextAsset.h"
#include "engine/scene/TagManager.h"
#include "engine/scene/lifetime/Cloning.h"
#include "engine/scene/messages/NotificationManager.h"
#include "tests/base/MathMatchers.h"
#include "tests/engine/scene/SceneFixture.h"

namespace vexil {
namespace {

using GameObjectTest = SceneFixture;

// Runs one update and returns the names in the order of their calls. Taking the journal empties
// it, and entries for other events, such as enabling, are dropped.
std::vector<std::string> WalkUpdateQueue() {
    GetBehaviourManager().Update();
    std::vector<std::string> journal = Probe::TakeJournal();
    std::erase_if(journal, [](const std::string& entry) { return !entry.ends_with(":Update"); });
    return journal;
}

TEST_F(GameObjectTest, BehavioursMayLeaveAndJoinAQueueWhileItIsWalked) {
    Probe& a = Spawn("a");
    Probe& b = Spawn("b");
    Probe& c = Spawn("c");
    Probe& d = Spawn("d");
    Probe& early = Spawn("early");
    early.SetEnabled(false);
    // The key is set while the probe is out of the queue and takes effect when it joins again,
    // ahead of the others.
    early.queueKey = -1;

    // While a is being updated, b leaves and rejoins at the end, and early joins in front of the
    // place already reached. Neither is called in this walk; both are in the next. Clearing the
    // handlers keeps a from doing this again.
    a.on["Update"] = [&] {
        a.on.clear();
        b.SetEnabled(false);
        b.SetEnabled(true);
        early.SetEnabled(true);
    };
    // Destroying the probe that is being called must not make the walk lose its place, so d still
    // follows.
    c.on["Update"] = [&] { DestroyObjectWithChecks(c.GetGameObject()); };
    EXPECT_THAT(WalkUpdateQueue(), ElementsAre("a:Update", "c:Update", "d:Update"));
    EXPECT_THAT(WalkUpdateQueue(), ElementsAre("early:Update", "a:Update", "d:Update", "b:Update"));

    d.GetGameObject()->DeactivateComponents();
    d.SetEnabled(false);
    // Enabling the component is not enough to rejoin, because its game object is inactive.
    d.SetEnabled(true);
    EXPECT_THAT(WalkUpdateQueue(), ElementsAre("early:Update", "a:Update", "b:Update"));
}

TEST_F(GameObjectTest, TagSearchesFindOnlyActiveObjectsInTheOrderTheyWereTagged) {
    GameObject& first = m_Engine.CreateGameObject();
    GameObject& second = m_Engine.CreateGameObject();
    // Both objects are untagged at this point, but a search for that tag finds nothing.
    EXPECT_EQ(FindGameObjectWithTag(kUntagged), nullptr);

    m_Engine.CreateGameObject().SetTag(kFinishTag);
    // Setting the tag again moves the first object behind the second, so the order is that of the
    // latest tagging.
    for (GameObject* gameObject : {&first, &second, &first}) gameObject->SetTag(kPlayerTag);
    EXPECT_EQ(FindGameObjectWithTag(kPlayerTag), &second);
    EXPECT_THAT(FindGameObjectsWithTag(kPlayerTag), ElementsAre(&second, &first));
    second.DeactivateComponents();
    EXPECT_THAT(FindGameObjectsWithTag(kPlayerTag), ElementsAre(&first)) << "a coin that is taken counts no more";

    // Layers run from 0 to 31. The two values outside are reported and leave the layer at 31.
    for (const int layer : {31, 32, -1}) first.SetLayer(layer);
    EXPECT_EQ(first.GetLayer(), 31);
    EXPECT_EQ(m_Engine.log.Count("can only be in one layer"), 2);
}

TEST_F(GameObjectTest, ABroadcastSkipsTheDestroyedAndTheNewborn) {
    Spawn("last");
    Probe& victim = Spawn("victim");
    Probe& first = Spawn("first");
    // The handler changes the set of objects during the broadcast. The destroyed object must not
    // be called any more, and the new one must not be called yet.
    first.on["OnApplicationQuit"] = [&] {
        DestroyObjectWithChecks(victim.GetGameObject());
        Spawn("newborn");
    };
    SendMessageToAllGameObjects(messages::kOnApplicationQuit);
    EXPECT_THAT(Probe::TakeJournal(), ElementsAre("last:OnApplicationQuit"));
}

TEST_F(GameObjectTest, AHandlerMayDestroyItsOwnGameObject) {
    // Each case names an event and a way to cause it. The handler then destroys the game object
    // from inside the very call that is still working on it.
    const std::pair<const char*, void (*)(GameObject&)> cases[] = {
        {"OnBecameVisible", [](GameObject& target) { target.SendMessageToComponents(messages::kOnBecameVisible); }},
        {"Disable", [](GameObject& target) { target.DeactivateComponents(); }},
        {"Disable", [](GameObject& target) { DestroyObjectWithChecks(target.FindComponent<Probe>()); }},
        {"Enable",
         [](GameObject& target) {
             // Deactivation comes first because an object that is already active would not cause
             // the event.
             target.DeactivateComponents();
             target.Activate();
         }},
    };
    const size_t objectsBefore = Object::GetLoadedObjectCount();
    for (const auto& [event, provoke] : cases) {
        Probe& probe = Spawn("probe");
        GameObject* gameObject = probe.GetGameObject();
        // A second probe gives the interrupted operation another component to visit after the
        // first has destroyed them both.
        gameObject->AddComponentInternal(CreateObject<Probe>());
        probe.on[event] = [gameObject] { DestroyObjectWithChecks(gameObject); };
        provoke(*gameObject);
        // An object deleted twice or left behind would change the count, which has to return to
        // its starting value after each case.
        EXPECT_EQ(Object::GetLoadedObjectCount(), objectsBefore) << event;
    }
    EXPECT_TRUE(GetActiveUntaggedGameObjects().empty());
}

TEST_F(GameObjectTest, AHierarchyIsToldWholeBeforeAnyOfItIsDeleted) {
    Probe& root = Spawn("root");
    Probe& doomed = Spawn("doomed", &root);
    Probe& child = Spawn("child", &doomed);
    Probe& latecomer = Spawn("latecomer");
    const PPtr<Probe> doomedReference = &doomed;

    // Runs when doomed has already had its Destroy event but has not been deleted. It still
    // resolves, a second destruction is refused, and activating it brings no Enable event into the
    // journal.
    child.on["Destroy"] = [&] {
        EXPECT_NE(doomedReference.Dereference(), nullptr);
        EXPECT_FALSE(DestroyObjectWithChecks(doomed.GetGameObject()));
        doomed.GetGameObject()->Activate();
        // Joining a hierarchy that is being destroyed means sharing its fate, so the latecomer
        // gets its Disable and Destroy events too.
        TransformOf(latecomer).SetParent(&TransformOf(doomed), Transform::Keep::kLocalPose);
    };
    EXPECT_TRUE(DestroyObjectWithChecks(doomed.GetGameObject()));

    EXPECT_THAT(Probe::TakeJournal(),
                ElementsAre("doomed:Disable", "doomed:Destroy", "child:Disable", "child:Destroy",
                            "latecomer:OnTransformChanged 43", "latecomer:Disable", "latecomer:Destroy"));
    EXPECT_TRUE(m_Engine.log.Contains("Destroying object multiple times"));
    EXPECT_EQ(TransformOf(root).GetChildCount(), 0u);
    // The root's game object is the one that remains.
    EXPECT_EQ(Object::FindObjectsOfClass(ClassID::kGameObject).size(), 1u);
}

TEST_F(GameObjectTest, RepairDropsComponentsThatAreMissingForeignOrListedTwice) {
    Probe& own = Spawn("owner");
    GameObject& owner = *own.GetGameObject();
    Probe& foreign = CreateObject<Probe>();
    Probe& missing = CreateObject<Probe>();
    // The owner now lists its Transform, own, foreign, missing and own once more.
    for (Probe* probe : {&foreign, &missing, &own}) owner.AttachComponent(*probe);
    // The foreign probe now belongs to another game object, although the first owner still lists
    // it.
    m_Engine.CreateGameObject().AttachComponent(foreign);

    std::vector<uint8_t> bytes;
    WriteObjectToVector(owner, bytes);
    // The bytes were written before this, so reading them brings back an entry whose component no
    // longer exists.
    Object::DeleteObject(&missing);
    ReadObjectFromVector(owner, bytes);
    owner.CheckConsistency();

    // What remains is the Transform at index 0 and a single entry for own at index 1.
    ASSERT_EQ(owner.GetComponentCount(), 2u);
    EXPECT_EQ(owner.GetComponentAtIndex(1), &own);
    EXPECT_EQ(foreign.GetHideFlags(), 13u);
    EXPECT_EQ(m_Engine.log.Count("Component Probe could not be loaded"), 1);
    EXPECT_EQ(m_Engine.log.Count("Failed to load component (Probe)! Removing it!"), 2);
}

TEST_F(GameObjectTest, AClonedSubtreeIsAnActiveRootThatRefersToItself) {
    Probe& outside = Spawn("outside");
    Probe& source = Spawn("source", &outside);
    Probe& child = Spawn("child", &source);
    TextAsset& asset = CreateObject<TextAsset>();
    // One reference leads into the copied subtree and the other out of it. The first must lead to
    // the copied child afterwards, the second still to the same asset.
    source.target = &child;
    child.target = &asset;
    child.GetGameObject()->DeactivateComponents();
    // Parent and child are both inactive here, yet both copies come out active.
    source.GetGameObject()->DeactivateComponents();
    source.GetGameObject()->SetHideFlags(kHideFlagNoSave);

    auto* copy = ObjectCast<Probe>(CloneObjectAt(source, {1, 2, 3}, {}));
    ASSERT_NE(copy, nullptr);
    EXPECT_EQ(Object::ToDisplayString(copy), "source(Clone) (VexilEngine.Probe)");
    EXPECT_EQ(TransformOf(*copy).GetParent(), nullptr);
    EXPECT_EQ(copy->GetHideFlags(), 0u);
    // The copy is not placed under the source's parent, which keeps its one child.
    EXPECT_EQ(TransformOf(outside).GetChildCount(), 1u);

    Probe* copiedChild = TransformOf(*copy).Find("child")->FindComponent<Probe>();
    EXPECT_NE(copiedChild, &child);
    EXPECT_EQ(copy->target.Dereference(), copiedChild);
    EXPECT_EQ(copiedChild->target.Dereference(), &asset);
    EXPECT_TRUE(copiedChild->IsAddedToManager());
    // The child sits at its parent's origin, so it lands exactly on the position given for the
    // copy.
    EXPECT_TRUE(IsNear(TransformOf(*copiedChild).GetPosition(), {1, 2, 3}));

    asset.SetName("notes");
    EXPECT_EQ(CloneObjectNamed(asset)->GetName(), "notes(Clone)");
}

TEST_F(GameObjectTest, ACopyOfAnActiveObjectHidesWhatThatHides) {
    Probe& hero = Spawn("hero");
    Spawn("sword", &hero);
    // The root is active here, so the inactive child is taken as hidden on purpose and its copy
    // stays inactive until it is activated itself.
    Spawn("bow", &hero).GetGameObject()->DeactivateComponents();

    const Transform& copy = TransformOf(static_cast<Probe&>(*CloneObjectNamed(hero)));
    EXPECT_TRUE(copy.GetChild(0)->FindComponent<Probe>()->IsAddedToManager());
    Probe* bow = copy.GetChild(1)->FindComponent<Probe>();
    EXPECT_FALSE(bow->IsAddedToManager());
    bow->GetGameObject()->Activate();
    EXPECT_TRUE(bow->IsAddedToManager());
}

TEST_F(GameObjectTest, ACopyOfAChildStandsWhereTheChildDoesAndIsAsLarge) {
    Probe& parent = Spawn("parent");
    Probe& child = Spawn("child", &parent);
    // The parent's scale has the same size on each axis, so it causes no shear and a single
    // transform can express the result. The negative z also mirrors the child, which a rotation
    // alone could not reproduce.
    TransformOf(parent).SetLocalTRS({5, 0, 0}, AngleAxis(1, {0, 1, 0}), {3, 3, -3});
    TransformOf(child).SetLocalTRS({0, 1, 2}, AngleAxis(1, {1, 0, 0}), {0.5f, 1, 2});

    // One corner away from the origin reveals an error in position, rotation or scale at once.
    const Vector3f corner = TransformOf(child).TransformPointByChain({1, 1, 1});
    const auto findCorner = [](Object* copy) {
        return TransformOf(static_cast<Probe&>(*copy)).TransformPointByChain({1, 1, 1});
    };
    EXPECT_TRUE(IsNear(findCorner(CloneObjectNamed(child)), corner));
    const Vector3f step{0, 0, 7};
    const Transform& original = TransformOf(child);
    // Position and rotation are given in world space, and the size still has to come from the
    // whole chain of parents.
    EXPECT_TRUE(
        IsNear(findCorner(CloneObjectAt(child, original.GetPosition() + step, original.GetRotation())), corner + step));
}

TEST_F(GameObjectTest, ACopyDoesNotListAChildThatWasNotCopied) {
    Probe& source = Spawn("source");
    // This transform remains a child of the source even after its game object has stopped listing
    // it. It is therefore not copied, and the copy must not adopt the original in its place.
    Transform& orphan = TransformOf(Spawn("child", &source));
    GameObject& owner = *orphan.GetGameObject();
    owner.RemoveComponentAtIndex(owner.IndexOfComponent(orphan));  // As the repair of a damaged level does.

    auto* copy = ObjectCast<Probe>(CloneObjectAt(source, {}, {}));
    EXPECT_EQ(TransformOf(*copy).GetChildCount(), 0u);
    EXPECT_TRUE(TransformOf(*copy).SetParent(&orphan));  // Closed a loop.
    // The chain runs from the copy over the orphan to the source and ends there.
    EXPECT_EQ(&TransformOf(*copy).GetRoot(), &TransformOf(source));
}

TEST_F(GameObjectTest, TheChildrenOfASpareTransformOutliveIt) {
    GameObject& damaged = *Spawn("damaged").GetGameObject();
    Transform& spare = CreateObject<Transform>();
    // The game object now has two transforms, and the child hangs on the second one.
    damaged.AttachComponent(spare);
    Transform& child = TransformOf(Spawn("child"));
    child.SetParent(&spare);
    DestroyObjectWithChecks(&damaged);
    EXPECT_EQ(child.GetParent(), nullptr);
    // The leading slash asks for an object without a parent, so the child has become a root.
    EXPECT_EQ(GameObject::Find("/child"), &child);
}

TEST_F(GameObjectTest, EveryObserverHearsOfADestroyedComponentEvenIfTheyUnsubscribe) {
    NotificationManager& notifications = *GetNotificationManager();
    Probe& watched = Spawn("watched");
    // The pointer to the counter also identifies the observer, so each one can remove itself while
    // the notification is still being sent.
    const auto hear = [](Object*, void* count) {
        ++*static_cast<int*>(count);
        GetNotificationManager()->RemoveObserver(messages::kOnDestroyedComponent, count);
    };
    int heard[3] = {};
    notifications.AddObserver(messages::kOnDestroyedComponent, hear, &heard[0], &watched);
    notifications.AddObserver(messages::kOnDestroyedComponent, hear, &heard[1], &watched);
    // Watches the Transform, which stays alive, so this counter remains 0 and the observer remains
    // registered.
    notifications.AddObserver(messages::kOnDestroyedComponent, hear, &heard[2], &TransformOf(watched));

    DestroyObjectWithChecks(&watched);
    EXPECT_THAT(heard, ElementsAre(1, 1, 0));
    // The first observer removed itself when it was called, so nothing is left to remove. The
    // third is still there.
    EXPECT_FALSE(notifications.RemoveObserver(messages::kOnDestroyedComponent, &heard[0]));
    EXPECT_TRUE(notifications.RemoveObserver(messages::kOnDestroyedComponent, &heard[2]));
}

TEST_F(GameObjectTest, NothingStaysLinkedToATransformThatIsDeleted) {
    // Static, because the observer is a plain function pointer and a lambda that captured local
    // variables could not be one.
    static Transform *doomed, *latecomer, *home;
    doomed = &TransformOf(Spawn("doomed"));
    latecomer = &TransformOf(Spawn("latecomer"));
    home = &TransformOf(Spawn("home"));
    Probe& child = Spawn("child");
    TransformOf(child).SetParent(doomed);

    // Called while the hierarchy of doomed is being destroyed. It tries to link the dying
    // transform in both directions, to a new child and to a new parent, and neither link may
    // outlast the deletion.
    const auto link = [](Object*, void*) {
        latecomer->SetParent(doomed);
        doomed->SetParent(home);
    };
    GetNotificationManager()->AddObserver(messages::kOnDestroyedComponent, link, nullptr, &child);
    DestroyObjectWithChecks(doomed->GetGameObject());
    EXPECT_EQ(latecomer->GetParent(), nullptr);
    EXPECT_EQ(home->GetChildCount(), 0u);

    // The same must hold for a transform that has no game object and is destroyed directly.
    Transform& stray = CreateObject<Transform>();
    stray.SetParent(home);
    latecomer->SetParent(&stray);
    EXPECT_TRUE(DestroyObjectWithChecks(&stray));
    EXPECT_EQ(latecomer->GetParent(), nullptr);
    EXPECT_EQ(home->GetChildCount(), 0u);
}

TEST_F(GameObjectTest, TheTagManagerCarriesTheGamesNamesButNeverTheBuiltInOnes) {
    RegisterTag(kFirstUserTag, "Enemy");
    RegisterTag(kFirstUserTag + 1, "Item");
    RegisterLayer(9, "Shots");
    // Layer 3 is one of the built-in ones, so this name is not stored and does not return below.
    RegisterLayer(3, "Unstored");
    std::vector<uint8_t> bytes;
    WriteObjectToVector(*GetManagerFromContext(kTagManagerIndex), bytes);

    // Resets the tables to the built-in names, so that whatever is found after reading must come
    // from the bytes.
    TagManager::RegisterDefaultTagsAndLayers();
    EXPECT_EQ(StringToTag("Item"), kUndefinedTag);
    ReadObjectFromVector(*GetManagerFromContext(kTagManagerIndex), bytes);
    // The user tags start at 20000, so the second one is 20001.
    EXPECT_EQ(StringToTag("Item"), 20001);
    EXPECT_EQ(StringToTag(""), kUndefinedTag);
    EXPECT_EQ(TagManager::LayerToString(9), "Shots");
    EXPECT_EQ(TagManager::LayerToString(3), "");
    EXPECT_EQ(m_Engine.log.Text(), "");

    // A built-in tag cannot be renamed: the attempt is logged and the old name stays.
    RegisterTag(kEditorOnlyTag, "Foo");
    EXPECT_TRUE(m_Engine.log.Contains("Default GameObject Tag for name: Foo already registered"));
    EXPECT_EQ(TagManager::TagToString(kEditorOnlyTag), "EditorOnly");
}

TEST_F(GameObjectTest, ACopyOfTheStoredFieldsTakesNeitherComponentsNorOwner) {
    Probe& probe = Spawn("source");
    // The probe refers to itself. Unlike a clone, the copy of the fields keeps the reference to
    // the source instead of turning it towards the copy.
    probe.target = &probe;
    GameObject& gameObject = CreateObject<GameObject>();
    CopySerialized(*probe.GetGameObject(), gameObject);
    EXPECT_EQ(gameObject.GetName(), "source");
    EXPECT_EQ(gameObject.FindComponent<Probe>(), nullptr);

    Probe& copy = CreateObject<Probe>();
    CopySerialized(probe, copy);
    EXPECT_EQ(copy.target, probe.target);
    EXPECT_EQ(copy.GetGameObject(), nullptr);
}

}  // namespace
}  // namespace vexil
