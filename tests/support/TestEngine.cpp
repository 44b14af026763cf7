#include "tests/support/TestEngine.h"

#include "base/memory/TemporaryAllocator.h"
#include "engine/assets/loading/PreloadManager.h"
#include "engine/scene/BehaviourManager.h"
#include "engine/scene/SceneClasses.h"
#include "engine/scene/World.h"
#include "engine/scene/time/DelayedCallManager.h"
#include "engine/scene/time/TimeManager.h"
#include "engine/settings/SettingsClasses.h"

namespace vexil {

TestEngine::TestEngine(const std::function<void()>& useClasses) {
    UseSceneClasses();
    UseSettingsClasses();
    if (useClasses) useClasses();
    RegisterClassesAndMessages();
    InitializeClassesAndHandlers();
    RebuildManagerTable();
}

TestEngine::~TestEngine() {
    StopPreloadManager();  // Or the next engine would finish what a script has asked of this one.
    DestroyAllGameObjects();
    DeleteRemainingObjects();
    CleanupClassesAndMessages();
}

GameObject& TestEngine::CreateGameObject(std::string_view name, Transform* parent) {
    GameObject& gameObject = CreateGameObjectWithComponents(name, {"Transform"});
    if (parent) gameObject.FindComponent<Transform>()->SetParent(parent, Transform::Keep::kLocalPose);
    return gameObject;
}

void TestEngine::RunFrames(int count, double seconds) {
    for (int frame = 0; frame < count; ++frame) {
        clock.Advance(seconds);
        GetTimeManager().Update();
        GetDelayedCallManager().Update(kCallAtFrameStart);
        RunFixedSteps();
        RunUpdates();
        GetDelayedCallManager().Update(kCallAtEndOfFrame);
        if (steps.endOfFrame) steps.endOfFrame();
        FreeFrameTempAllocations(false);
    }
}

void TestEngine::RunFixedSteps() {
    for (bool isFirst = true; GetTimeManager().StepFixedTime(); isFirst = false) {
        if (isFirst) CallManager(kPhysicsManagerIndex, &GameManager::BeforeFirstFixedStep);
        GetFixedBehaviourManager().Update();
        if (steps.fixedStep) steps.fixedStep();
        CallManager(kPhysicsManagerIndex, &GameManager::FixedStep);
        GetDelayedCallManager().Update(kCallInFixedStep);
    }
    CallManager(kPhysicsManagerIndex, &GameManager::AfterFixedSteps);
}

void TestEngine::RunUpdates() {
    GetBehaviourManager().Update();
    GetDelayedCallManager().Update(kCallAfterUpdate);
    if (steps.afterUpdate) steps.afterUpdate();
    CallManager(kPhysicsManagerIndex, &GameManager::UpdateAfterAnimation);

    GetLateBehaviourManager().Update();
    GetDelayedCallManager().Update(kCallAfterUpdate);
    if (steps.afterLateUpdate) steps.afterLateUpdate();
}

}  // namespace vexil
