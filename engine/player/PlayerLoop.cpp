/*
 * Runs a frame by handing RunFrame a set of callbacks, which it calls around the scripts' updates.
 * The previous picture is presented first; then come loading and input, GUI events, animation, the
 * update of sound and renderers, drawing and the clean-up. State passes between the steps through
 * locals of PlayerLoop that the callbacks capture by reference. Two flags outlast the frame: one
 * refuses nested calls, the other marks a frame with nothing to present.
 */
#include "engine/player/PlayerLoop.h"

#include <utility>

#include "base/Clock.h"
#include "base/Log.h"
#include "base/memory/TemporaryAllocator.h"
#include "engine/animation/AnimationManager.h"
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
#include "engine/scene/Frame.h"
#include "engine/scripting/messages/ScriptMessageQueue.h"
#include "engine/scripting/objects/FinalizerQueue.h"
#include "engine/scripting/runtime/ScriptLogCallback.h"
#include "engine/text/TextMeshGenerator2.h"
#include "engine/web/VexilWebStream.h"
#include "platform/overlay/Keyboard.h"

namespace vexil {
namespace {

bool gIsInsideLoop = false;
bool gIsFirstFrame = true;

void UpdateMouseInsideWindow() {
    const auto [x, y] = GetInputManager().mousePosition;
    ScreenManager& screen = GetScreenManager();
    // Both edges count as inside: on a screen 800 wide, x = 0 and x = 800 pass and 801 does not.
    screen.SetCursorInsideWindow(x >= 0 && x <= screen.GetWidth() && y >= 0 && y <= screen.GetHeight());
}

/// The device draws the last frame while the shell waits for the next, so presenting it comes first.
void PresentLastFrame(bool batchMode) {
    // The exchange stands first, so the flag is cleared even when there is no device. The first
    // frame reads true and returns; the second reads false and presents.
    if (std::exchange(gIsFirstFrame, false) || !gGfxDevice) return;
    if (!batchMode) gGfxDevice->PresentFrame();
    gGfxDevice->ResetFrameStats();
}

void BeginFrame() {
    UpdateWebStreams();
    GetPreloadManager().UpdatePreloadingFromPlayerLoop();

    GetVisibleNodePool().ReleaseInvisibleNodes();
    GetRenderBufferManager().GarbageCollect();
    TextMeshGenerator2::GarbageCollect();

    GetInputManager().ProcessInput();
}

/// Answers whether a text field had the keyboard before that.
bool SendInputToGUI() {
    // Must be read before the events are sent, since one of them may give a text field the
    // keyboard. EndFrame compares the two states: false here and true there resets the input,
    // while true in both leaves it alone.
    const bool hadTextFieldInput = GetInputManager().textFieldInput;
    GetGUIManager().SendQueuedEvents();
    return hadTextFieldInput;
}

// Serves both the fixed step and the time after the update, so a frame with two fixed steps comes
// here three times.
void Animate() {
    GetAnimationManager().Update();
}

/// Brings what is seen and heard up to date with what the scripts did.
void PrepareOutput(bool willRender) {
    GetAudioManager().Update();
    ParticleEmitter::UpdateAllEmitters();
    if (willRender) CallManager(kPhysicsManagerIndex, &GameManager::BeforeRendererUpdate);
    Renderer::UpdateAllRenderers();
    if (willRender) SkinnedMeshRenderer::UpdateAllSkinnedRenderers();
    ScriptMessageQueue::Get().DeliverAll();
}

void Render() {
    if (!gGfxDevice) return;
    // Offscreen cameras go first, so that the cameras after them can show their textures from this
    // same frame.
    GetRenderManager().RenderOffscreenCameras();
    GetRenderManager().RenderCameras();
    GetGUIManager().Repaint();
    HideKeyboardWithoutField();
}

void EndFrame(bool hadTextFieldInput) {
    // The sound of a button is heard even if the button also loads a level.
    GetAudioManager().StartScheduledSources();
    DeliverLogToScripts();
    GetScene().ClearIntermediateRenderers();
    // Reads the picture after drawing and before pending screen requests are applied, which may
    // change the size.
    CaptureQueuedScreenshot();
    GetScreenManager().ApplyPendingRequests();

    InputManager& input = GetInputManager();
    input.EndFrame();
    // Keys that are typed into a text field must not also play the game.
    if (input.textFieldInput && !hadTextFieldInput) input.ResetInputState();

    ReleaseFinalizedRecords();
    // Last, when no step of this frame needs its temporary memory any more.
    FreeFrameTempAllocations(false);
}

}  // namespace

double PlayerLoop(bool batchMode, bool performRendering) {
    // A nested call returns without clearing the flag, so the outer frame stays guarded until it
    // ends.
    if (std::exchange(gIsInsideLoop, true)) {
        LogError("PlayerLoop called recursively!");
        return 0;
    }
    if (!batchMode) UpdateMouseInsideWindow();
    double drawingTime = 0;
    // Adds up over its calls: 0.002 s to present and 0.010 s to draw make a result of 0.012.
    const auto measure = [&drawingTime](const auto& work) {
        const double start = TimeSinceLaunch();
        work();
        drawingTime += TimeSinceLaunch() - start;
    };
    measure([&] { PresentLastFrame(batchMode); });

    // Stays empty when there is nothing to draw, which is how RunFrame learns of it.
    std::function<void()> draw;
    if (performRendering && !batchMode) draw = [&] { measure(Render); };
    bool hadTextFieldInput = false;
    RunFrame({
        .atStart = BeginFrame,
        .fixedStep = Animate,
        .beforeUpdate = [&] { hadTextFieldInput = SendInputToGUI(); },
        .afterUpdate = Animate,
        .afterLateUpdate = [&] { PrepareOutput(performRendering); },
        .draw = draw,
        .endOfFrame = [&] { EndFrame(hadTextFieldInput); },
    });

    gIsInsideLoop = false;
    return drawingTime;
}

void ResetPlayerLoop() {
    gIsFirstFrame = true;
}

}  // namespace vexil
