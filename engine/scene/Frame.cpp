#include "engine/scene/Frame.h"

#include <cmath>

#include "engine/object/ManagerTable.h"
#include "engine/scene/BehaviourManager.h"
#include "engine/scene/time/DelayedCallManager.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

/// A time scale below this counts as standing still.
constexpr float kStoppedTimeScale = 0.000001f;

void Run(const std::function<void()>& step) {
    if (step) step();
}

void CallPhysics(void (GameManager::*hook)()) {
    CallManager(kPhysicsManagerIndex, hook);
}

/// A script that is made in a `Start` starts in the next pass, and must not meet others before that.
void StartNewScripts() {
    // Scripts that make their like without end must not halt the game.
    constexpr int kMostGenerations = 4;
    for (int i = 0; i < kMostGenerations; ++i) GetDelayedCallManager().Update(kCallBeforePhysics);
}

void RunFixedSteps(const FrameSteps& steps) {
    TimeManager& time = GetTimeManager();
    if (std::abs(time.GetTimeScale()) < kStoppedTimeScale) CallPhysics(&GameManager::ZeroTimeStep);

    for (bool isFirstStep = true; time.StepFixedTime(); isFirstStep = false) {
        if (isFirstStep) CallPhysics(&GameManager::BeforeFirstFixedStep);
        GetFixedBehaviourManager().Update();
        StartNewScripts();
        Run(steps.fixedStep);
        CallPhysics(&GameManager::FixedStep);
        GetDelayedCallManager().Update(kCallInFixedStep);
    }
    // Sounds take their speed from the steps, and not from how physics then shows bodies between two of them.
    CallManager(kAudioManagerIndex, &GameManager::AfterFixedSteps);
    CallPhysics(&GameManager::AfterFixedSteps);
}

void RunUpdates(const FrameSteps& steps) {
    Run(steps.beforeUpdate);
    GetBehaviourManager().Update();
    GetDelayedCallManager().Update(kCallAfterUpdate);

    Run(steps.afterUpdate);
    CallPhysics(&GameManager::UpdateAfterAnimation);
    CallManager(kNetworkManagerIndex, &GameManager::NetworkUpdate);
    CallManager(kMasterServerInterfaceIndex, &GameManager::NetworkUpdate);

    GetLateBehaviourManager().Update();
    GetDelayedCallManager().Update(kCallAfterUpdate);
}

}  // namespace

void RunFrame(const FrameSteps& steps) {
    GetTimeManager().Update();
    Run(steps.atStart);
    GetDelayedCallManager().Update(kCallAtFrameStart);
    RunFixedSteps(steps);
    RunUpdates(steps);
    Run(steps.afterLateUpdate);
    GetUpdateManager().Update();
    if (steps.draw) {
        steps.draw();
        GetDelayedCallManager().Update(kCallAtEndOfFrame);
    }
    Run(steps.endOfFrame);
}

}  // namespace vexil
