#pragma once

namespace vexil {

/// Puts the mesh and its filter on the class list.
void UseMeshClasses();

}  // namespace vexil
