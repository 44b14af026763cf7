/*
 * Keeps the pause state and the target frame rate in process-wide variables. A pause change passes
 * through the hook and the time manager before it reaches the game objects.
 */
#include "engine/scene/PlayerState.h"

#include "engine/scene/GameObject.h"
#include "engine/scene/messages/Messages.h"
#include "engine/scene/time/TimeManager.h"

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
    // Set after the hook, which still reads the old state, and before the message, so that a
    // listener asking for the state gets the new one.
    gState = state;
    SendMessageToAllGameObjects(messages::kOnApplicationPause, MessageData::Boolean(state == PlayerState::kPaused));
}

void ForcePlayerState(PlayerState state) {
    gState = state;
}

void SetPlayerPauseHook(void (*hook)(PlayerState)) {
    gPauseHook = hook;
}

int GetTargetFrameRate() {
    return gTargetFrameRate;
}

void SetTargetFrameRate(int framesPerSecond) {
    gTargetFrameRate = framesPerSecond;
}

}  // namespace vexil
