#pragma once

namespace vexil {

/// Puts fonts, the screen elements and the layer that draws them on the class list.
void UseGUIElementClasses();

}  // namespace vexil
