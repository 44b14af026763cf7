/*
 * Sets up the engine in which script tests run. The constructor registers the classes, loads the
 * test assemblies, places a camera and adds resources, and then offers scripts two native
 * functions to ask what was drawn or what a mesh holds. These are static and have no fixture at
 * hand, so GetColorAt reaches the picture through s_Current.
 */
#include "engine/assets/AssetClasses.h"
#include "engine/assets/ResourceManager.h"
#include "engine/gui/GUIElementClasses.h"
#include "engine/mesh/MeshFilter.h"
#include "engine/physics/PhysicsClasses.h"
#include "engine/scripting/ScriptingClasses.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "tests/support/RenderFixture.h"
#include "tests/support/ScriptTestEngine.h"
#include "tests/support/ScriptTests.h"

namespace vexil {
namespace {

void UseClasses() {
    UseAssetClasses();
    UseScriptingClasses();
    UsePhysicsClasses();
    UseGUIElementClasses();
}

/// Draws every frame through a camera that shows the square from -2 to 2, and provides what scripts cannot make.
/// TestScreen.cs describes both.
class FrameworkEngine : public RenderFixture {
public:
    FrameworkEngine() : RenderFixture(kScreenSize, kScreenSize, UseClasses) {
        LoadTestAssemblies();
        AddCamera(engine, Orthographic(kPixelsPerUnit)).FindComponent<Transform>()->SetPosition({0, 0, -5});
        AddResources();
        s_Current = this;

        InternalCalls calls("TestScreen");
        calls.Add<GetColorAt>("GetColorAt");
        calls.Add<DescribeMesh>("DescribeMesh");
    }

    /// Long frames, so that the time scale can stretch them to seconds.
    void RunFrames(int count) { engine.RunFrames(count, 0.1); }

private:
    static constexpr int kScreenSize = 64;
    // 64 pixels at 16 to the unit make 4 units, hence the square from -2 to 2.
    static constexpr float kPixelsPerUnit = 16;

    // Only makes the class concrete: the fixture serves as an engine here and has no test of its
    // own.
    void TestBody() override {}

    void AddResources() {
        Material& atlas = CreateMaterial(R"(BindChannels { Bind "Vertex", vertex Bind "Color", color
                                                           Bind "TexCoord", texcoord }
                                            SetTexture [_MainTex] { combine texture * primary })",
                                         R"(_MainTex ("", 2D) = "white" {})");
        atlas.SetTexture(FastPropertyName("_MainTex"), &CreateTexture(2, 2, {kRed, kGreen, kBlue, kWhite}));
        GetResourceManager().AddResource("Atlas", &atlas);
        GetResourceManager().AddResource("Magenta", &CreatePlainMaterial({1, 0, 1, 1}));

        Material& paint = CreateMaterial("Color [_Color]", R"(_Color ("", Color) = (0, 1, 0, 1))");
        // The original stands at x = 100, far outside the camera's square, so it does not show up
        // in the pictures itself.
        GetResourceManager().AddResource("Square", AddQuad(paint, {100, 0, 0}).GetGameObject());
    }

    /// One letter: K, B, G, C, R, M, Y or W.
    static std::string GetColorAt(float x, float y) {
        // The origin falls on the middle of the screen: -2 becomes pixel 0 and 1 becomes 16 + 32 =
        // 48. Coordinates must stay below 2, which would give 64, one past the last pixel.
        const auto toPixel = [](float units) { return RoundToInt(units * kPixelsPerUnit) + kScreenSize / 2; };
        const ColorRGBA32 pixel = s_Current->Pixel(toPixel(x), toPixel(y));
        const auto isLit = [](uint8_t channel) { return channel > 64; };
        // Red adds 4 to the index, green 2 and blue 1, so yellow is 4 + 2 = 6, the letter Y.
        return {"KBGCRMYW"[4 * isLit(pixel.r) + 2 * isLit(pixel.g) + isLit(pixel.b)]};
    }

    // Four vertices with one submesh of six indices give "4: 6". A mesh without vertices gives
    // "0:", whatever submeshes it has. The owner needs a MeshFilter with a mesh.
    static std::string DescribeMesh(const Component& owner) {
        const Mesh& mesh = *owner.FindComponent<MeshFilter>()->GetSharedMeshRef().Dereference();
        std::string text = std::to_string(mesh.GetVertexCount()) + ":";
        for (size_t i = 0; i < mesh.GetSubMeshCount() && mesh.GetVertexCount() > 0; ++i) {
            text += " " + std::to_string(mesh.GetSubMesh(i).indexCount);
        }
        return text;
    }

    static inline FrameworkEngine* s_Current = nullptr;
};

const UseScriptTestEngine<FrameworkEngine> kEngine;

}  // namespace
}  // namespace vexil
