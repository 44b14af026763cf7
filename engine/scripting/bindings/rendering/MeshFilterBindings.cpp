/*
 * Registers the `mesh` getter of `MeshFilter`, served by GetInstantiatedMesh; no setter goes with
 * it.
 */
#include "engine/mesh/Mesh.h"
#include "engine/mesh/MeshFilter.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterMeshFilterBindings() {
    InternalCalls("MeshFilter").AddGetter<&MeshFilter::GetInstantiatedMesh>("mesh");
}

}  // namespace vexil
