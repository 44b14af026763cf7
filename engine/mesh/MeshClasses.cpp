/*
 * Lists the mesh classes in one place, so a caller needs neither of their headers.
 */
#include "engine/mesh/MeshClasses.h"

#include "engine/mesh/Mesh.h"
#include "engine/mesh/MeshFilter.h"
#include "engine/object/UseClass.h"

namespace vexil {

void UseMeshClasses() {
    UseClass<Mesh, MeshFilter>();
}

}  // namespace vexil
