#include "engine/player/PlayerLoop.h"

#include <cmath>
#include <utility>

#include "base/Clock.h"
#include "base/Log.h"
#include "base/memory/TemporaryAllocator.h"
#include "engine/animation/AnimationManager.h"
#include "engine/assets/AssetsForCopies.h"
#include "engine/assets/loading/PreloadManager.h"
#include "engine/audio/AudioManager.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/texture/RenderBufferManager.h"
#include "engine/gui/GUIManager.h"
#include "engine/host/ScreenManager.h"
#include "engine/input/InputManager.h"
#include "engine/particles/ParticleEmitter.h"
#include "engine/render/Screenshot.h"
#include "engine/render/camera/RenderManager.h"
#include "engine/render/culling/Scene.h"
#include "engine/render/culling/VisibleNodePool.h"
#include "engine/render/renderers/Renderer.h"
#include "engine/render/renderers/SkinnedMeshRenderer.h"
#include "engine/scene/BehaviourManager.h"
#include "engine/scene/time/DelayedCallManager.h"
#include "engine/scene/time/TimeManager.h"
#include "engine/scripting/messages/ScriptMessageQueue.h"
#include "engine/scripting/objects/FinalizerQueue.h"
#include "engine/scripting/runtime/ScriptLogCallback.h"
#include "engine/text/TextMeshGenerator2.h"
#include "engine/web/VexilWebStream.h"
#include "platform/overlay/Keyboard.h"

namespace vexil {
namespace {

/// A time scale below this counts as standing still.
constexpr float kStoppedTimeScale = 0.000001f;

bool gIsInsideLoop = false;
bool gIsFirstFrame = true;

void CallPhysics(void (GameManager::*hook)()) {
    CallManager(kPhysicsManagerIndex, hook);
}

void UpdateMouseInsideWindow() {
    const auto [x, y] = GetInputManager().mousePosition;
    ScreenManager& screen = GetScreenManager();
    screen.SetCursorInsideWindow(x >= 0 && x <= screen.GetWidth() && y >= 0 && y <= screen.GetHeight());
}

/// The device draws the last frame while the shell waits for the next, so presenting it comes first.
void PresentLastFrame(bool batchMode) {
    if (std::exchange(gIsFirstFrame, false) || !gGfxDevice) return;
    if (!batchMode) gGfxDevice->PresentFrame();
    gGfxDevice->ResetFrameStats();
}

void BeginFrame() {
    GetTimeManager().Update();
    UpdateWebStreams();
    GetPreloadManager().UpdatePreloadingFromPlayerLoop();

    GetVisibleNodePool().ReleaseInvisibleNodes();
    GetRenderBufferManager().GarbageCollect();
    TextMeshGenerator2::GarbageCollect();
    DeleteUnusedAssetsForCopies();

    GetInputManager().ProcessInput();
    GetDelayedCallManager().Update(kCallAtFrameStart);
}

/// What a `Start` makes starts only in the next pass, and must not meet others before that.
void StartNewScripts() {
    // Scripts that make their like without end must not halt the game.
    constexpr int kMostGenerations = 4;
    for (int i = 0; i < kMostGenerations; ++i) GetDelayedCallManager().Update(kCallBeforePhysics);
}

void RunFixedSteps() {
    TimeManager& time = GetTimeManager();
    if (std::abs(time.GetTimeScale()) < kStoppedTimeScale) CallPhysics(&GameManager::ZeroTimeStep);

    for (bool isFirstStep = true; time.StepFixedTime(); isFirstStep = false) {
        if (isFirstStep) CallPhysics(&GameManager::BeforeFirstFixedStep);
        GetFixedBehaviourManager().Update();
        StartNewScripts();
        GetAnimationManager().Update();
        CallPhysics(&GameManager::FixedStep);
        GetDelayedCallManager().Update(kCallInFixedStep);
    }
    CallPhysics(&GameManager::AfterFixedSteps);
}

void RunUpdates() {
    GetGUIManager().SendQueuedEvents();
    GetBehaviourManager().Update();
    GetDelayedCallManager().Update(kCallAfterUpdate);

    GetAnimationManager().Update();
    CallPhysics(&GameManager::UpdateAfterAnimation);
    CallManager(kNetworkManagerIndex, &GameManager::NetworkUpdate);
    CallManager(kMasterServerInterfaceIndex, &GameManager::NetworkUpdate);

    GetLateBehaviourManager().Update();
    GetDelayedCallManager().Update(kCallAfterUpdate);
}

/// Brings what is seen and heard up to date with what the scripts did.
void PrepareOutput(bool willRender) {
    GetAudioManager().Update();
    ParticleEmitter::UpdateAllEmitters();
    if (willRender) CallPhysics(&GameManager::BeforeRendererUpdate);
    Renderer::UpdateAllRenderers();
    if (willRender) SkinnedMeshRenderer::UpdateAllSkinnedRenderers();

    ScriptMessageQueue::Get().DeliverAll();
    GetUpdateManager().Update();
}

void Render() {
    if (gGfxDevice) {
        GetRenderManager().RenderOffscreenCameras();
        GetRenderManager().RenderCameras();
        GetGUIManager().Repaint();
        HideKeyboardWithoutField();
    }
    GetDelayedCallManager().Update(kCallAtEndOfFrame);
}

void EndFrame(bool hadTextFieldInput) {
    // What a button plays is heard even if it also loads a level.
    GetAudioManager().StartScheduledSources();
    DeliverLogToScripts();
    GetScene().ClearIntermediateRenderers();
    CaptureQueuedScreenshot();
    GetScreenManager().ApplyPendingRequests();

    InputManager& input = GetInputManager();
    input.EndFrame();
    // Keys that are typed into a text field must not also play the game.
    if (input.textFieldInput && !hadTextFieldInput) input.ResetInputState();

    ReleaseFinalizedRecords();
    FreeFrameTempAllocations(false);
}

}  // namespace

double PlayerLoop(bool batchMode, bool performRendering) {
    if (std::exchange(gIsInsideLoop, true)) {
        LogError("PlayerLoop called recursively!");
        return 0;
    }
    if (!batchMode) UpdateMouseInsideWindow();
    const double presentStart = TimeSinceLaunch();
    PresentLastFrame(batchMode);
    const double presentTime = TimeSinceLaunch() - presentStart;

    BeginFrame();
    RunFixedSteps();
    const bool hadTextFieldInput = GetInputManager().textFieldInput;
    RunUpdates();
    PrepareOutput(performRendering);
    const double renderStart = TimeSinceLaunch();
    if (performRendering && !batchMode) Render();
    const double renderTime = TimeSinceLaunch() - renderStart;
    EndFrame(hadTextFieldInput);

    gIsInsideLoop = false;
    return presentTime + renderTime;
}

void ResetPlayerLoop() {
    gIsFirstFrame = true;
}

}  // namespace vexil
