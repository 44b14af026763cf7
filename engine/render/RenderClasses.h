#pragma once

namespace vexil {

/// Puts the cameras, lights, renderers and their managers that data files may hold on the class list, with the graphics
/// and mesh classes they need.
void UseRenderClasses();

}  // namespace vexil
