/*
 * Times a whole frame with 1,000 lit cubes that share one mesh and one material. The target is
 * only 16 by 16 pixels, so that filling it costs little beside culling, batching and submission.
 * The scene is built and drawn once before the timed loop, and the draw calls and triangles of the
 * last frame are reported beside the time, which shows how far the cubes were merged.
 */
#include <benchmark/benchmark.h>

#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/material/Material.h"
#include "engine/render/RenderClasses.h"
#include "engine/render/camera/RenderManager.h"
#include "tests/support/OffscreenGraphics.h"
#include "tests/support/TestEngine.h"
#include "tests/support/TestScenery.h"

namespace vexil {
namespace {

constexpr int kViewportSide = 16;
constexpr int kGridSide = 10;
constexpr float kGridSpacing = 2;
constexpr Vector3f kGridCentre = {0, 0, 30};

constexpr std::string_view kLitShader = R"(Shader "Lit" {
    SubShader { Pass { Lighting On  Material { Diffuse (1, 1, 1) Ambient (1, 1, 1) } } }
})";

/// 1,000 cubes in a block, with a point light at each of its corners that reaches all of them.
void BuildScene(TestEngine& engine) {
    Shader& shader = CreateObject<Shader>();
    shader.SetScriptText(kLitShader);
    Material& material = Material::CreateMaterial(shader);
    Mesh& cube = CreateCubeMesh();

    // Reads `index` as a number in base `side` whose digits are the steps along x, y and z,
    // centred on the grid. With side 10 and spacing 2, index 321 has the digits 1, 2 and 3 and the
    // offsets -7, -5 and -3.
    const auto place = [](int index, int side, float spacing) {
        const auto along = [&](int step) {
            return (static_cast<float>(index / step % side) - static_cast<float>(side - 1) / 2) * spacing;
        };
        return kGridCentre + Vector3f{along(1), along(side), along(side * side)};
    };
    for (int i = 0; i < kGridSide * kGridSide * kGridSide; ++i)
        AddMeshRenderer(engine, cube, material, place(i, kGridSide, kGridSpacing));
    // Side 2 turns the index into a corner, at offsets of -10 or 10, while the outermost cubes are
    // centred at 9.
    for (int i = 0; i < kMaxVertexLights; ++i) AddLight(engine, {.range = 50}, place(i, 2, kGridSide * kGridSpacing));
    AddCamera(engine, {});
}

void CullAndBatch(benchmark::State& state) {
    OffscreenGraphics graphics(kViewportSide, kViewportSide);
    TestEngine engine(UseRenderClasses);
    GetRenderManager().SetWindowRect({0, 0, kViewportSide, kViewportSide});
    BuildScene(engine);
    RenderFrame();  // The driver compiles its pipeline.

    for (auto _ : state) {
        RenderFrame();
        graphics.Present();
    }
    const FrameStats::Geometry& draws = GetGfxDevice().GetFrameStats().draws;
    state.counters["draws"] = draws.calls;
    state.counters["triangles"] = draws.triangles;
}
BENCHMARK(CullAndBatch)->Name("cull_and_batch")->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vexil
