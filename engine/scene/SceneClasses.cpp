/*
 * Hands the scene's classes to `UseClass` in three groups, basic types, then the game object with
 * its component classes, then the managers, so that one call covers them all.
 */
#include "engine/scene/SceneClasses.h"

#include "engine/object/TextAsset.h"
#include "engine/object/UseClass.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/TagManager.h"
#include "engine/scene/Transform.h"
#include "engine/scene/messages/NotificationManager.h"
#include "engine/scene/time/DelayedCallManager.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {

void UseSceneClasses() {
    UseClass<TextAsset, LevelGameManager>();
    UseClass<GameObject, Transform, Behaviour>();
    UseClass<TimeManager, DelayedCallManager, NotificationManager, TagManager>();
}

}  // namespace vexil
