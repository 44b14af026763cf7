#include "engine/player/Modules.h"

#include <utility>

#include "engine/animation/AnimationClasses.h"
#include "engine/assets/AssetClasses.h"
#include "engine/assets/BuiltinResources.h"
#include "engine/assets/PreloadHooks.h"
#include "engine/graphics/GraphicsClasses.h"
#include "engine/input/InputManager.h"
#include "engine/input/PlayerPrefs.h"
#include "engine/input/ScreenManager.h"
#include "engine/mesh/MeshClasses.h"
#include "engine/object/Object.h"
#include "engine/physics/PhysicsClasses.h"
#include "engine/player/LevelChange.h"
#include "engine/scene/GarbageCollectSharedAssets.h"
#include "engine/scene/PlayerState.h"
#include "engine/scene/SceneClasses.h"
#include "engine/scene/World.h"
#include "engine/scripting/ScriptingClasses.h"
#include "engine/settings/QualitySettings.h"
#include "engine/settings/SettingsClasses.h"

namespace vexil {
namespace {

constexpr int kClassIDCount = 200;

bool gIsGraphicsSideUp = false;

void OnPlayerPause(PlayerState state) {
    if (state == PlayerState::kPaused) GetScreenManager().SetCursorInsideWindow(false);
}

void ConnectHooks() {
    SetPlayerPauseHook(OnPlayerPause);

    QualityHooks& quality = GetQualityHooks();
    quality.readPreference = PlayerPrefs::GetInt;
    quality.rebuildSurface = [] {
        ScreenManager& screen = GetScreenManager();
        screen.RequestResolution(screen.GetWidth(), screen.GetHeight());
    };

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
    UseInputClasses();
    UsePhysicsClasses();
    UseGraphicsClasses();
    UseMeshClasses();
    UseAnimationClasses();
    UseScriptingClasses();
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
