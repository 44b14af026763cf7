#include "engine/assets/BuiltinResources.h"
#include "engine/graphics/material/Material.h"
#include "engine/physics/PhysicsClasses.h"
#include "engine/render/RenderClasses.h"
#include "engine/scene/TagManager.h"
#include "tests/support/OffscreenGraphics.h"
#include "tests/support/ScriptTestEngine.h"
#include "tests/support/ScriptTests.h"
#include "tests/support/TestScenery.h"

namespace vexil {
namespace {

/// A script engine that renders, with a main camera at the origin and a built-in cube of side 1.
class RenderScriptEngine {
public:
    RenderScriptEngine() {
        m_Engine.steps.afterLateUpdate = RenderFrame;
        AddCamera(m_Engine, {}).GetGameObject()->SetTag(kMainCameraTag);
        ProvideBuiltinResource("Cube.fbx", CreateCubeMesh());
    }
    ~RenderScriptEngine() { CleanupBuiltinResources(); }

    void RunFrames(int count) { m_Engine.RunFrames(count); }

private:
    OffscreenGraphics m_Graphics{128, 128};
    ScriptTestEngine m_Engine{[] {
        UseRenderClasses();
        UsePhysicsClasses();
    }};
};

const UseScriptTestEngine<RenderScriptEngine> kEngine;

}  // namespace
}  // namespace vexil
