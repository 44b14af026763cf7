/*
 * Drives the preload manager through level loads, additive loads, streamed assets and plain jobs,
 * and checks what awakens, in which order, and what is handed to the player's hooks. Most tests
 * describe objects with AddNode, write them out with Save and load them back, so Save has to come
 * before the load. The fixture's hooks take the place of the player and note classes in a static
 * list, while Node::awakeOrder notes the awakenings; a test that measures a second step empties
 * them first. The test's own thread pumps the manager, by single updates or by waiting for
 * everything.
 */
#include "engine/assets/loading/PreloadManager.h"

#include "base/Clock.h"
#include "engine/assets/ResourceManager.h"
#include "engine/assets/loading/PreloadData.h"
#include "engine/assets/loading/PreloadHooks.h"
#include "engine/assets/loading/PreloadLevelOperation.h"
#include "engine/assets/loading/UnloadUnusedAssetsOperation.h"
#include "tests/engine/assets/AssetFixture.h"

namespace vexil {
namespace {

using testing::ElementsAre;

/// Runs a function on the loading thread.
class Job final : public PreloadManagerOperation {
public:
    // Work and priority are set before AddToQueue, because the loading thread may take the job
    // from then on.
    static AsyncOperationRef<Job> Queue(int priority, std::function<void()> work) {
        AsyncOperationRef<Job> job(new Job);
        job->m_Work = std::move(work);
        job->SetPriority(priority);
        GetPreloadManager().AddToQueue(*job);
        return job;
    }

    // The job counts as done only after its work has returned, so whoever waits for it can rely on
    // the results.
    void Perform() override {
        m_Work();
        SetDone();
    }

private:
    std::function<void()> m_Work;
};

class Preloading : public AssetFixture {
protected:
    Preloading() {
        // Objects read on the loading thread are integrated first, so that the lookups can find
        // them. Each result is dereferenced unchecked, so every ID handed over must belong to a
        // loaded object.
        GetPreloadHooks().completeLevelLoad = [](int, const std::string&, PreloadHooks::IDs managers) {
            AccessPersistentManager().IntegrateAllThreadedObjects();
            for (const InstanceID id : managers) handedOver.push_back(Object::FindLoadedObject(id)->GetClassID());
        };
        GetPreloadHooks().finishAdditiveLevelLoad = [](const std::string&, PreloadHooks::IDs objects) {
            for (const InstanceID id : objects) handedOver.push_back(Object::FindLoadedObject(id)->GetClassID());
        };
        // The list is static and would otherwise carry entries over from the test before.
        handedOver.clear();
    }

    // A single player-loop update has to finish the load, because true is passed as the last
    // argument; tests that stream pass false and pump the manager themselves. A load that fails
    // must also end as done, with progress 1, so this serves for broken levels too.
    static auto LoadNow(const std::string& level, LevelLoadMode mode = LevelLoadMode::kSingle) {
        auto operation = PreloadLevelOperation::LoadLevel(level, "shared", 1, mode, true);
        GetPreloadManager().UpdatePreloadingFromPlayerLoop();
        EXPECT_TRUE(operation->IsDone() && operation->GetProgress() == 1 && !GetPreloadManager().IsLoading());
        return operation;
    }

    // The name must exist, since the search result is dereferenced unchecked. If several nodes
    // share it, the first one found is returned.
    static Node& FindNode(const std::string& name) {
        const std::vector<Object*> nodes = Object::FindObjectsOfClass(Node::kClassID);
        return static_cast<Node&>(**std::ranges::find(nodes, name, &Object::GetName));
    }

    /// Lets the operation write "resumed " and "cleaned " into `events`.
    static void Await(AsyncOperation& operation, Object& behaviour, std::string& events) {
        // Only the address of `events` is passed on, so the string has to outlive the operation's
        // callbacks.
        operation.SetCoroutineCallback([](Object*, void* text) { *static_cast<std::string*>(text) += "resumed "; },
                                       &behaviour, &events,
                                       [](void* text) { *static_cast<std::string*>(text) += "cleaned "; });
    }

    /// The classes of the objects that the last step handed to the player.
    static inline std::vector<ClassID> handedOver;
};

// The level's objects are written with the script first and the asset last, so the expected order
// can only come from sorting. The component and the game object appear in the order in which they
// were written.
TEST_F(Preloading, ALevelAwakensAssetsThenBodiesThenComponentsThenScripts) {
    auto& preload = CreateObject<PreloadData>();
    writer.Add("shared", preload);
    preload.m_Assets = {&AddNode("other", "preloaded")};
    // Nothing refers to this node, so it must not awaken although it shares a file with a
    // preloaded one.
    AddNode("other", "unused");
    AddNode("level", "script", ClassID::kMonoBehaviour).link = &AddNode("shared", "asset");
    AddNode("level", "component", ClassID::kComponent);
    AddNode("level", "game object", ClassID::kGameObject);
    AddNode("level", "body", ClassID::kRigidbody);
    AddNode("level", "level asset");
    Save();
    Node::onAwake = [](Node& node) { EXPECT_TRUE(node.isChecked && node.awakeMode == AwakeMode::kLoadedOnThread); };

    LoadNow("level");
    EXPECT_THAT(Node::awakeOrder,
                ElementsAre("preloaded", "asset", "level asset", "body", "component", "game object", "script"));
    // An asset stays tied to its file, while an object of the level is cut loose from it once
    // loaded: it is not persistent and its ID no longer leads to a path.
    EXPECT_TRUE(FindNode("script").link->IsPersistent());
    EXPECT_FALSE(FindNode("script").IsPersistent());
    EXPECT_EQ(persistent.GetPathNameOfObject(FindNode("script").GetInstanceID()), "");

    Node::awakeOrder.clear();
    LoadNow("level");
    EXPECT_EQ(Node::awakeOrder.size(), 5u) << "the level's objects come again, its assets do not";
    EXPECT_EQ(log.Text(), "");
}

// Each node looks up its partner while it is still being read, so reading the first leads to the
// second and from there back to the unfinished first. The cycle must end with one instance of
// each, and both lookups must already have found the final objects.
TEST_F(Preloading, ObjectsThatFindEachOtherWhileBeingReadLoadOnce) {
    Node& first = AddNode("level", "first", EagerNode::kClassID);
    Node& second = AddNode("level", "second", EagerNode::kClassID);
    first.link = &second;
    second.link = &first;
    Save();

    LoadNow("level");
    EXPECT_THAT(Node::awakeOrder, ElementsAre("first", "second"));
    EXPECT_EQ(static_cast<EagerNode&>(FindNode("first")).linkWhileReading, &FindNode("second"));
    EXPECT_EQ(static_cast<EagerNode&>(FindNode("second")).linkWhileReading, &FindNode("first"));
    EXPECT_FALSE(FindNode("second").IsPersistent());
}

// A single load hands over the render and lightmap settings, an additive one the lightmap settings
// and the ordinary objects. The stored resource manager is not kept in either mode.
TEST_F(Preloading, TheLoadModeDecidesWhichManagersALevelBrings) {
    for (const ClassID id : {ClassID::kResourceManager, ClassID::kRenderSettings, ClassID::kLightmapSettings}) {
        writer.Add("level", *Object::CreateObjectOfClass(id));
    }
    AddNode("level", "object");
    Save();

    LoadNow("level");
    // The exchange empties the list, so that the next expectation sees only what the additive load
    // adds.
    EXPECT_THAT(std::exchange(handedOver, {}), ElementsAre(ClassID::kRenderSettings, ClassID::kLightmapSettings));
    LoadNow("level", LevelLoadMode::kAdditive);
    EXPECT_THAT(handedOver, ElementsAre(ClassID::kLightmapSettings, Node::kClassID));
    EXPECT_TRUE(Object::FindObjectsOfClass(ClassID::kResourceManager).empty());
}

TEST_F(Preloading, ALevelThatCannotBeReadLeavesTheSceneAlone) {
    AddNode("lateManager", "object");
    // The manager is stored under 2, behind an ordinary object, and a level laid out like that has
    // to be refused as well.
    writer.Add("lateManager", 2, *Object::CreateObjectOfClass(ClassID::kResourceManager));
    Save();
    folder.Write("damaged", "not a serialized file");
    // This replaces the fixture's hook, so that any handover to the player fails the test.
    GetPreloadHooks().completeLevelLoad = [](int, const std::string& path, PreloadHooks::IDs) { FAIL() << path; };

    // "damaged" is tried twice: each attempt must fail and name the level, but the complaint about
    // the invalid file may appear only once, as the count below shows.
    for (const std::string level : {"missing", "damaged", "damaged", "lateManager"}) {
        EXPECT_TRUE(LoadNow(level)->HasFailed());
        EXPECT_TRUE(log.Contains("The level file '" + level + "' couldn't be loaded"));
    }
    EXPECT_EQ(log.Count("is not a valid data file"), 1);
}

TEST_F(Preloading, AssetsStreamInWithinTheBudgetOfEachFrame) {
    // More than the largest budget of 50, so that even at high priority one frame cannot take them
    // all.
    constexpr size_t kAssetCount = 60;
    auto& preload = CreateObject<PreloadData>();
    writer.Add("shared", preload);
    for (size_t i = 0; i < kAssetCount; ++i) preload.m_Assets.push_back(&AddNode("shared", "asset"));
    Save();
    // Just over a millisecond each, so that n of them use up a budget of n milliseconds.
    ManualClock clock;
    Node::onAwake = [&](Node&) { clock.Advance(0.001001); };

    const std::pair<ThreadPriority, size_t> budgets[] = {
        {kBelowNormalPriority, 4}, {kLowPriority, 2}, {kNormalPriority, 10}, {kHighPriority, 50}};
    for (const auto& [priority, milliseconds] : budgets) {
        // The assets have to leave memory, or the next round would find them loaded and awaken
        // nothing.
        UnloadAllObjects();
        Node::awakeOrder.clear();
        GetPreloadManager().SetThreadPriority(priority);
        // With an empty level name and index -1 only the preload list of "shared" is loaded.
        const auto operation = PreloadLevelOperation::LoadLevel("", "shared", -1, LevelLoadMode::kAdditive, false);
        size_t mostInOneFrame = 0;
        while (GetPreloadManager().IsLoading()) {
            const size_t awakeBefore = Node::awakeOrder.size();
            GetPreloadManager().UpdatePreloadingFromPlayerLoop();
            mostInOneFrame = std::max(mostInOneFrame, Node::awakeOrder.size() - awakeBefore);
        }
        // With a budget of 4, the third awakening ends at 3.003 ms and leaves room for another;
        // the fourth ends at 4.004 ms and closes the frame.
        EXPECT_EQ(mostInOneFrame, milliseconds);
        EXPECT_TRUE(operation->IsDone());
        EXPECT_EQ(Node::awakeOrder.size(), kAssetCount);
    }
}

TEST_F(Preloading, TheMainThreadMayAskForAssetsThatAreOnTheirWay) {
    constexpr int kAssetCount = 200;
    // The value equals the ID under which the node is stored, so a mixed-up object would be
    // noticed.
    for (int i = 1; i <= kAssetCount; ++i) AddNode("shared", "asset").value = i;
    AddNode("level", "object");
    Save();

    // How the two threads interleave differs from run to run, so the race is repeated.
    for (int round = 0; round < 20; ++round) {
        UnloadAllObjects();
        Node::awakeOrder.clear();
        PreloadLevelOperation::LoadLevel("level", "shared", 1, LevelLoadMode::kSingle, false);
        GetPreloadManager().UpdatePreloading();
        // Going from the last to the first lets the main thread ask for objects that the loading
        // thread may not have reached yet.
        for (int i = kAssetCount; i >= 1; --i) ASSERT_EQ(Load("shared", i)->value, i);
        GetPreloadManager().WaitForAllAsyncOperationsToComplete();
        ASSERT_EQ(Node::awakeOrder.size(), kAssetCount + 1u) << "each awakens once";
    }
}

TEST_F(Preloading, HigherPrioritiesGoFirstAndTiesInOrder) {
    std::string order;
    // The first two jobs have priority 0 and the later two priority 2. The later pair overtakes,
    // and within each pair the order of queuing holds, which gives "cdab".
    for (const auto& [name, priority] : {std::pair{'a', 0}, {'b', 0}, {'c', 2}, {'d', 2}}) {
        Job::Queue(priority, [&order, letter = name] { order += letter; });
    }
    GetPreloadManager().WaitForAllAsyncOperationsToComplete();
    EXPECT_EQ(order, "cdab");
}

TEST_F(Preloading, WaitersAreResumedOnlyIfTheyAndTheirOperationLive) {
    // The awake list is borrowed here to note that the collection ran.
    GetPreloadHooks().collectUnusedAssets = [] { Node::awakeOrder.push_back("collected"); };
    std::string alive, destroyed, dropped;
    Await(*UnloadUnusedAssetsOperation::Create(), CreateObject<Node>(), alive);
    Node& doomed = CreateObject<Node>();
    Await(*Job::Queue(0, [] {}), doomed, destroyed);
    // The waiter dies before its operation finishes, so it must not be resumed, yet its data must
    // still be cleaned up.
    Object::DeleteObject(&doomed);
    GetPreloadManager().WaitForAllAsyncOperationsToComplete();
    StopPreloadManager();

    // This job is still waiting when the manager is stopped again. Its work must not run, but the
    // waiter's data has to be released even though the test still holds a reference to the
    // operation.
    const auto neverRun = Job::Queue(0, [] { FAIL(); });
    Await(*neverRun, CreateObject<Node>(), dropped);
    StopPreloadManager();

    EXPECT_THAT(Node::awakeOrder, ElementsAre("collected"));
    EXPECT_EQ(alive, "resumed cleaned ");
    EXPECT_EQ(destroyed, "cleaned ");
    EXPECT_EQ(dropped, "cleaned ");
}

TEST_F(Preloading, StoppingFinishesTheLoadThatIsUnderWay) {
    AddNode("shared", "asset");
    AddNode("level", "object");
    Save();
    const auto operation = PreloadLevelOperation::LoadLevel("level", "shared", 1, LevelLoadMode::kSingle, false);
    while (Node::awakeOrder.empty()) GetPreloadManager().UpdatePreloading();
    // One object has awakened by now, so the load has begun but need not be complete. Stopping has
    // to carry it to its end and leave no object of the loading thread waiting for integration.
    StopPreloadManager();
    EXPECT_TRUE(operation->IsDone());
    EXPECT_FALSE(persistent.HasThreadedObjectsPending());
}

}  // namespace
}  // namespace vexil
