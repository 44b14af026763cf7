#pragma once

// Brings the engine's modules up and down, and connects the hooks through which lower modules call higher ones.

namespace vexil {

/// The class list of this player.
void RegisterUsedClasses();

/// All that needs no graphics device.
void InitializeEngine();

/// The rest. A second call does nothing.
void InitializeEngineGraphics();

/// Deletes every object and undoes both.
void ShutdownEngine();

/// Tells the graphics device and the cameras, as far as they exist, the size and orientation of the screen.
void ApplyScreenShape();

}  // namespace vexil
