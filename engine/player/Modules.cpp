/*
 * Lets modules reach each other through stored function pointers and lambdas, then registers the
 * classes in two stages, split by whether a graphics device is needed. The hooks are connected
 * before the first class is registered. Shutdown goes the other way: objects are deleted before
 * the classes and built-in resources they rely on are cleaned up. One flag, shared by the graphics
 * stage and the shutdown, lets the graphics stage run once per start.
 */
#include "engine/player/Modules.h"

#include <utility>

#include "engine/animation/AnimationClasses.h"
#include "engine/assets/AssetClasses.h"
#include "engine/assets/BuiltinResources.h"
#include "engine/assets/loading/PreloadHooks.h"
#include "engine/audio/AudioClasses.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioManager.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/shader/Shader.h"
#include "engine/graphics/texture/RenderBufferManager.h"
#include "engine/graphics/texture/Texture2D.h"
#include "engine/gui/GUIElementClasses.h"
#include "engine/gui/GUIManager.h"
#include "engine/host/PlayerPrefs.h"
#include "engine/host/ScreenManager.h"
#include "engine/input/InputManager.h"
#include "engine/input/MouseEmulation.h"
#include "engine/network/NetworkClasses.h"
#include "engine/object/Object.h"
#include "engine/particles/ParticleClasses.h"
#include "engine/physics/PhysicsClasses.h"
#include "engine/player/LevelChange.h"
#include "engine/render/RenderClasses.h"
#include "engine/render/Screenshot.h"
#include "engine/render/camera/RenderManager.h"
#include "engine/scene/PlayerState.h"
#include "engine/scene/SceneClasses.h"
#include "engine/scene/World.h"
#include "engine/scene/lifetime/Cloning.h"
#include "engine/scene/lifetime/GarbageCollectSharedAssets.h"
#include "engine/scripting/ScriptingClasses.h"
#include "engine/scripting/runtime/ScriptLogCallback.h"
#include "engine/settings/QualitySettings.h"
#include "engine/settings/SettingsClasses.h"
#include "engine/text/TextMeshGenerator2.h"

namespace vexil {
namespace {

constexpr int kClassIDCount = 200;

bool gIsGraphicsSideUp = false;

// Resuming needs no cursor call here, because PlayerLoop works out anew in each frame with a
// window whether the mouse is inside.
void OnPlayerPause(PlayerState state) {
    GetAudioManager().SetPause(state);
    if (state == PlayerState::kPaused) GetScreenManager().SetCursorInsideWindow(false);
}

// The cast checks no range, so the number in the setting must already be a valid filtering mode.
void ApplyTextureQuality(const QualitySetting& setting) {
    Texture::SetAnisotropicFilteringMode(static_cast<AnisotropicFilteringMode>(setting.anisotropicTextures));
    Texture::SetMasterTextureLimit(setting.textureQuality);
}

void ConnectHooks() {
    GetScreenManager().SetChangeHook(ApplyScreenShape);
    SetPlayerPauseHook(OnPlayerPause);
    // Events are only queued here. The GUI handles them when PlayerLoop sends the queue on, ahead
    // of the scripts' update.
    SetInputEventSink([](const InputEvent& event) { GetGUIManager().QueueEvent(event); });

    QualityHooks& quality = GetQualityHooks();
    quality.readPreference = PlayerPrefs::GetInt;
    quality.applyToTextures = ApplyTextureQuality;
    quality.rebuildSurface = [] {
        // Asks for the size the screen already has, so the surface is made again without a change
        // of resolution.
        ScreenManager& screen = GetScreenManager();
        screen.RequestResolution(screen.GetWidth(), screen.GetHeight());
    };

    PreloadHooks& preload = GetPreloadHooks();
    preload.uploadQueuedTextures = Texture2D::UploadQueuedTextures;
    preload.completeLevelLoad = CompleteLevelLoad;
    preload.finishMainDataLoad = FinishMainDataLoad;
    preload.finishAdditiveLevelLoad = FinishAdditiveLevelLoad;
    preload.collectUnusedAssets = [] { GarbageCollectSharedAssets(); };

    // Answers true for a texture without image data or a clip without audio data. For an object of
    // another class both casts give null, so the answer is false.
    SetCloningHook([](Object& source) {
        auto* texture = ObjectCast<Texture2D>(&source);
        const auto* clip = ObjectCast<AudioClip>(&source);
        return (texture && texture->GetImageData().empty()) || (clip && !clip->HasAudioData());
    });
}

void DeleteAllObjects() {
    DestroyAllGameObjects();
    // Passes on what scripts logged while their game objects were destroyed, before the remaining
    // objects go too.
    DeliverLogToScripts();
    TextMeshGenerator2::ClearCache();

    // Waits for a picture that is still being written, so its file is complete before the teardown
    // goes on.
    StopScreenshotThread();
    RenderTexture::ReleaseAll();
    GetRenderBufferManager().Cleanup();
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
    UseAudioClasses();
    UseAnimationClasses();
    UseRenderClasses();
    UseParticleClasses();
    UseGUIElementClasses();
    UseScriptingClasses();
    UseNetworkClasses();
}

void InitializeEngine() {
    ConnectHooks();
    RegisterUsedClasses();
    RegisterClassesAndMessages();
}

void InitializeEngineGraphics() {
    // The flag is set before the work starts: the first call gets the old value false and goes on,
    // a later one gets true and returns.
    if (std::exchange(gIsGraphicsSideUp, true)) return;

    InitializeClassesAndHandlers();
    InitializeBuiltinResources();
    Shader::GetDefault();
}

// Either receiver may be missing when the screen changes early, so PlayerLoadFirstLevel calls this
// again once the manager table is rebuilt. A screen of 1280 by 720 gives the cameras the rectangle
// {0, 0, 1280, 720}.
void ApplyScreenShape() {
    const ScreenManager& screen = GetScreenManager();
    if (gGfxDevice) gGfxDevice->SetScreenOrientation(screen.GetScreenOrientation());
    if (RenderManager* cameras = FindRenderManager()) {
        cameras->SetWindowRect({0, 0, static_cast<float>(screen.GetWidth()), static_cast<float>(screen.GetHeight())});
    }
}

void ShutdownEngine() {
    DeleteAllObjects();
    CleanupClassesAndMessages();
    CleanupBuiltinResources();
    // Left at true, it would make the next start skip the graphics stage.
    gIsGraphicsSideUp = false;
}

}  // namespace vexil
