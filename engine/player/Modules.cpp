#include "engine/player/Modules.h"

#include <utility>

#include "engine/assets/AssetClasses.h"
#include "engine/assets/BuiltinResources.h"
#include "engine/assets/PreloadHooks.h"
#include "engine/object/Object.h"
#include "engine/player/LevelChange.h"
#include "engine/scene/GarbageCollectSharedAssets.h"
#include "engine/scene/SceneClasses.h"
#include "engine/scene/World.h"
#include "engine/settings/SettingsClasses.h"

namespace vexil {
namespace {

constexpr int kClassIDCount = 200;

bool gIsGraphicsSideUp = false;

void ConnectHooks() {
    PreloadHooks& preload = GetPreloadHooks();
    preload.completeLevelLoad = CompleteLevelLoad;
    preload.finishMainDataLoad = FinishMainDataLoad;
    preload.finishAdditiveLevelLoad = FinishAdditiveLevelLoad;
    preload.collectUnusedAssets = [] { GarbageCollectSharedAssets(); };
}

void DeleteAllObjects() {
    DestroyAllGameObjects();

    DeleteRemainingObjects();
}

}  // namespace

void RegisterUsedClasses() {
    Object::SetMaxClassID(kClassIDCount);
    UseSettingsClasses();
    UseAssetClasses();
    UseSceneClasses();
}

void InitializeEngine() {
    ConnectHooks();
    RegisterUsedClasses();
    RegisterClassesAndMessages();
}

void InitializeEngineGraphics() {
    if (std::exchange(gIsGraphicsSideUp, true)) return;

    InitializeClassesAndHandlers();
    InitializeBuiltinResources();
}

void ShutdownEngine() {
    DeleteAllObjects();
    CleanupClassesAndMessages();
    CleanupBuiltinResources();
    gIsGraphicsSideUp = false;
}

}  // namespace vexil
