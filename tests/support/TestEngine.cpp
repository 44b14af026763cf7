/*
 * Brings up the engine core, runs it frame by frame and takes it down again. All classes are named
 * before they are registered, and registered before the manager table is rebuilt, because managers
 * are made from registered classes.
 */
#include "tests/support/TestEngine.h"

#include "base/memory/TemporaryAllocator.h"
#include "engine/assets/loading/PreloadManager.h"
#include "engine/object/ManagerTable.h"
#include "engine/scene/SceneClasses.h"
#include "engine/scene/World.h"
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
    // Game objects go while the managers still exist, then the remaining objects, and the classes
    // last, since deleting an object still needs its class.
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
        RunFrame(steps);
        FreeFrameTempAllocations(false);
    }
}

}  // namespace vexil
