#pragma once

namespace vexil {

/// Puts the textures, shaders and materials that data files may hold on the class list.
void UseGraphicsClasses();

}  // namespace vexil
