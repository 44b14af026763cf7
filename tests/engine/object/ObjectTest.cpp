#include <gmock/gmock.h>

#include <map>
#include <random>
#include <thread>

#include "engine/object/LazyPPtr.h"
#include "engine/object/ManagerTable.h"
#include "engine/object/TextAsset.h"
#include "engine/scene/time/TimeManager.h"
#include "tests/support/Probe.h"
#include "tests/support/TestEngine.h"

namespace vexil {
namespace {

using enum ClassID;
using testing::ElementsAre;

TEST(ClassRegistry, KnowsBasesItWasNeverGivenAndNothingOutsideItsTable) {
    TestEngine engine{UseClass<Probe>};

    EXPECT_EQ(Object::ClassNameToID("NamedObject"), kNamedObject);
    EXPECT_EQ(Object::GetBaseClassID(kTextAsset), kNamedObject);
    EXPECT_THAT(Object::FindDerivedClasses(kComponent, false),
                ElementsAre(kComponent, kTransform, kBehaviour, Probe::kClassID));
    EXPECT_THAT(Object::FindDerivedClasses(kBehaviour, true), ElementsAre(Probe::kClassID));
    EXPECT_FALSE(Object::IsClassDerivedFrom(kComponent, kTransform));
    EXPECT_EQ(Object::CreateObjectOfClass(kBehaviour), nullptr);

    for (const ClassID unknown : {kUndefined, kCamera, ClassID{200}, ClassID{65535}, ClassID{INT32_MIN}}) {
        EXPECT_FALSE(Object::IsClassDerivedFrom(unknown, kObject));
        EXPECT_FALSE(Object::IsClassDerivedFrom(kTransform, unknown));
        EXPECT_FALSE(GetMessageHandler().HasMessageCallback(unknown, 0));
        EXPECT_EQ(Object::CreateObjectOfClass(unknown), nullptr);
        EXPECT_EQ(Object::ClassIDToName(unknown), "");
    }
}

class Impostor : public NamedObject {
    VEXIL_CLASS_WITH_ID(Impostor, NamedObject, kTextAsset, false)
};

TEST(ClassRegistry, ReportsTwoClassesWithOneID) {
    TestEngine engine{UseClass<TextAsset, Impostor>};
    EXPECT_EQ(engine.log.Count("ClassID: 49 is already registered"), 1);
}

TEST(InstanceMap, AgreesWithAStandardMapThroughRandomChurn) {
    TestEngine engine;
    const size_t managerCount = Object::GetLoadedObjectCount();
    std::mt19937 random(1);
    std::map<InstanceID, Object*> expected;

    for (int step = 0; step < 50'000; ++step) {
        const InstanceID id = 2 + 2 * static_cast<int>(random() % 2000);
        const auto found = expected.find(id);
        ASSERT_EQ(Object::FindLoadedObject(id), found == expected.end() ? nullptr : found->second);
        if (found == expected.end()) {
            expected[id] = Object::CreateObjectOfClass(kTextAsset, id);
        } else {
            Object::DeleteObject(found->second);
            expected.erase(found);
        }
    }
    EXPECT_EQ(Object::GetLoadedObjectCount(), managerCount + expected.size());
    EXPECT_EQ(Object::FindInstanceIDsOfClass(kNamedObject).size(), expected.size());
}

TEST(InstanceMap, AnObjectFromAnotherThreadIsInvisibleUntilRegisteredAndNeverDisplacesAnother) {
    TestEngine engine;
    Object* first = Object::CreateObjectOfClass(kTextAsset, 40, nullptr, CreationMode::kOtherThread);
    EXPECT_EQ(Object::FindLoadedObject(40), nullptr);
    Object::RegisterInstanceIDLocked(*first);

    Object::DeleteObject(Object::CreateObjectOfClass(kTextAsset, 40));
    EXPECT_EQ(Object::FindLoadedObject(40), first);
}

/// Waits, as it is deleted, for another thread that looks an object up; so does one that follows a reference while a
/// level loads.
class Straggler final : public NamedObject {
    VEXIL_CLASS_WITH_ID(Straggler, NamedObject, ClassID{191}, false)

public:
    ~Straggler() override {
        std::thread([] { FindLoadedObjectLocked(2); }).join();
    }
};

TEST(InstanceMap, ADestructorMayWaitForTheLoadingThread) {
    TestEngine engine{UseClass<Straggler>};
    const PPtr<Straggler> straggler = &CreateObject<Straggler>();
    Object::DeleteObject(straggler.GetIfLoaded());
    EXPECT_EQ(straggler.GetIfLoaded(), nullptr);
}

TEST(References, GiveNullForTheWrongClassAndForTheDead) {
    TestEngine engine;
    TextAsset& text = CreateObject<TextAsset>();
    const InstanceID id = text.GetInstanceID();

    LazyPPtr<NamedObject> right;
    LazyPPtr<Transform> wrong;
    right.SetInstanceID(id);
    wrong.SetInstanceID(id);
    EXPECT_EQ(right.GetInstanceID(), id);
    EXPECT_EQ(right.Resolve(), &text);
    EXPECT_EQ(wrong.Resolve(), nullptr);
    EXPECT_EQ(PPtr<Transform>(id).Dereference(), nullptr);

    Object::DeleteObject(&text);
    EXPECT_EQ(PPtr<TextAsset>(id).Dereference(), nullptr);

    InstanceID toLoad[] = {CreateObject<TextAsset>().GetInstanceID(), id};
    Object::ClearLoadedInstanceIDs(toLoad, 2);
    EXPECT_EQ(std::pair(toLoad[0], toLoad[1]), std::pair(0, id));
}

TEST(TextAsset, KeepsOnlyPlainBytesOfATextThatIsNotUTF8) {
    TextAsset asset;
    for (const auto& [text, kept] :
         {std::pair{"caf\xC3\xA9", "caf\xC3\xA9"}, {"caf\xE9!", "caf!"}, {"cut\xE2\x82", "cut"}}) {
        asset.SetScriptText(text);
        EXPECT_EQ(asset.GetScriptText(), kept);
        asset.SetScriptText(text, true);
        EXPECT_EQ(asset.GetScriptText(), text);
    }
}

TEST(ManagerTable, FollowsTheLiveManagers) {
    TestEngine engine;
    EXPECT_EQ(ValidateManagerTable(), "");
    EXPECT_EQ(GetManagerFromContext(kPhysicsManagerIndex), nullptr);

    Object::DeleteObject(GetManagerFromContext(kTagManagerIndex));
    EXPECT_EQ(GetManagerFromContext(kTagManagerIndex), nullptr);
    GameManager& lowestID = CreateDefaultManager(kTimeManager);
    EXPECT_EQ(ValidateManagerTable(), " Missing TagManager Too many instances of TimeManager");

    RebuildManagerTable();
    EXPECT_EQ(GetManagerFromContext(kTagManagerIndex)->GetName(), "TagManager");
    EXPECT_EQ(&GetTimeManager(), &lowestID);
    EXPECT_TRUE(engine.log.Contains("Multiple managers are loaded of type: TimeManager"));
}

}  // namespace
}  // namespace vexil
