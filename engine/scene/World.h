#pragma once

// Bringing the class system up, and emptying the world of objects.

namespace vexil {

/// Registers the classes on the class list, numbers the messages and sets up the manager table and the default tags.
/// Objects can be created from then on.
void RegisterClassesAndMessages();

/// Runs every `InitializeClass` and builds the message table. Objects can be awakened from then on.
void InitializeClassesAndHandlers();

/// Undoes both, once no object is left.
void CleanupClassesAndMessages();

/// Destroys the game objects of the loaded levels: all that are neither persistent nor marked no-save.
void DestroySceneGameObjects();

void DestroyLevelManagers();

/// Destroys every game object that is not persistent, those marked no-save last.
void DestroyAllGameObjects();

/// Deletes all objects without any notice: first those of the game, then those of the engine, the managers last.
/// Nothing can be loaded afterwards.
void DeleteRemainingObjects();

}  // namespace vexil
