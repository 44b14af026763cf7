/*
 * Times cooking a triangle mesh into a memory stream and loading it back, once for the test
 * terrain and once for a generated sphere. An iteration covers both halves, and one that fails or
 * returns a different triangle count ends the run with an error.
 */
#include <benchmark/benchmark.h>

#include "tests/physics/support/CookedMeshes.h"

namespace ph {
namespace {

/// Cooks the model and loads the result.
void cookAndLoad(benchmark::State& state, const test::MeshData& model) {
    PhInitCooking();
    for (auto _ : state) {
        MemoryStream stream;
        TriangleMesh mesh;
        const bool loaded = CookTriangleMeshToStream(model.triangleDesc(), stream) && mesh.load(stream);
        if (!loaded || mesh.getTriangleCount() != model.triangles.size()) {
            state.SkipWithError("the model did not come back whole");
            // Leaves the loop but not the function, so that cooking is still closed below.
            break;
        }
    }
    PhCloseCooking();
}

void cook(benchmark::State& state) {
    cookAndLoad(state, test::terrain());
}

void cook_ball(benchmark::State& state) {
    constexpr uint32_t kRings = 126;
    constexpr uint32_t kSegments = 128;
    cookAndLoad(state, test::sphereMesh(10, kRings, kSegments));
}

BENCHMARK(cook)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(cook_ball)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace ph
