#pragma once

// The part of the player's state that scripts can see and change.

namespace vexil {

/// Frames run only while the player is running. It is paused for good once it quits.
enum class PlayerState { kRunning = 0, kPaused = 2 };

PlayerState GetPlayerState();

/// Pauses or resumes, and tells every active game object. The paused time never enters the game clock. Does nothing
/// before start-up is complete.
void SetPlayerPause(PlayerState state);

/// Sets the state and tells nobody; for start-up and shutdown.
void ForcePlayerState(PlayerState state);

/// Lets the modules above follow `SetPlayerPause`, before any script hears of it.
void SetPlayerPauseHook(void (*hook)(PlayerState state));

/// Kept for scripts, and -1 until one sets it. The shell paces frames by itself.
int GetTargetFrameRate();
void SetTargetFrameRate(int framesPerSecond);

}  // namespace vexil
