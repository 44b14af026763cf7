#include <benchmark/benchmark.h>

#include "tests/physics/support/CookedMeshes.h"

namespace ph {
namespace {

void cook(benchmark::State& state) {
    const test::MeshData terrain = test::terrain();
    PhInitCooking();
    for (auto _ : state) {
        MemoryStream stream;
        TriangleMesh mesh;
        const bool loaded = CookTriangleMeshToStream(terrain.triangleDesc(), stream) && mesh.load(stream);
        if (!loaded || mesh.getTriangleCount() != terrain.triangles.size()) {
            state.SkipWithError("the terrain did not come back whole");
            break;
        }
    }
    PhCloseCooking();
}

BENCHMARK(cook)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace ph
