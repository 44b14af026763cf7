#include "engine/assets/BuiltinResources.h"
#include "engine/graphics/material/Material.h"
#include "engine/physics/PhysicsClasses.h"
#include "engine/render/RenderClasses.h"
#include "engine/render/renderers/SkinnedMeshRenderer.h"
#include "engine/scene/TagManager.h"
#include "tests/support/OffscreenGraphics.h"
#include "tests/support/ScriptTestEngine.h"
#include "tests/support/ScriptTests.h"
#include "tests/support/TestScenery.h"

namespace vexil {
namespace {

/// A script engine that renders, with a main camera at the origin and a built-in cube of side 1. Behind the camera
/// is "Puppet", a skinned cube that follows "Bone".
class RenderScriptEngine {
public:
    RenderScriptEngine() {
        m_Engine.steps.afterLateUpdate = RenderFrame;
        AddCamera(m_Engine, {}).GetGameObject()->SetTag(kMainCameraTag);
        ProvideBuiltinResource("Cube.fbx", CreateCubeMesh());
        AddPuppet();
    }
    ~RenderScriptEngine() { CleanupBuiltinResources(); }

    void RunFrames(int count) { m_Engine.RunFrames(count); }

private:
    void AddPuppet() {
        Mesh& mesh = CreateCubeMesh();
        mesh.SetSkin(std::vector(mesh.GetVertexCount(), BoneInfluence{{1, 0, 0, 0}}));
        mesh.SetBindPoses(std::vector<Matrix4x4f>(1));
        auto& puppet = m_Engine.Spawn<SkinnedMeshRenderer>("Puppet");
        Transform& bone = m_Engine.Spawn<Transform>("Bone");
        for (Transform* behindCamera : {&bone, puppet.FindComponent<Transform>()})
            behindCamera->SetPosition({0, 0, -5});
        puppet.SetSkin(&mesh, {&bone});
    }

    OffscreenGraphics m_Graphics{128, 128};
    ScriptTestEngine m_Engine{[] {
        UseRenderClasses();
        UsePhysicsClasses();
    }};
};

const UseScriptTestEngine<RenderScriptEngine> kEngine;

}  // namespace
}  // namespace vexil
