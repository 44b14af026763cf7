#include "engine/scene/PlayerState.h"

#include <utility>

#include "engine/scene/GameObject.h"
#include "engine/scene/messages/Messages.h"
#include "engine/scene/time/TimeManager.h"
#include "engine/settings/PlayerSettings.h"

namespace vexil {
namespace {

PlayerState gState = PlayerState::kRunning;
void (*gPauseHook)(PlayerState) = nullptr;
int gTargetFrameRate = -1;

}  // namespace

PlayerState GetPlayerState() {
    return gState;
}

void SetPlayerPause(PlayerState state) {
    if (state == gState || !GetManagerFromContext(kTimeManagerIndex)) return;

    if (gPauseHook) gPauseHook(state);
    GetTimeManager().TakeFixedDeltaNextUpdate();
    gState = state;
    SendMessageToAllGameObjects(messages::kOnApplicationPause, MessageData::Boolean(state == PlayerState::kPaused));
}

void ForcePlayerState(PlayerState state) {
    gState = state;
}

void SetPlayerPauseHook(void (*hook)(PlayerState)) {
    gPauseHook = hook;
}

void SetRunInBackground(bool runInBackground) {
    const bool didRun = std::exchange(GetPlayerSettings().runInBackground, runInBackground);
    if (runInBackground && !didRun) SetPlayerPause(PlayerState::kRunning);
}

int GetTargetFrameRate() {
    return gTargetFrameRate;
}

void SetTargetFrameRate(int framesPerSecond) {
    gTargetFrameRate = framesPerSecond;
}

}  // namespace vexil
