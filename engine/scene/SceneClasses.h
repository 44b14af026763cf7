#pragma once

namespace vexil {

/// Puts the classes of this folder, and the basic ones of engine/object, on the class list.
void UseSceneClasses();

}  // namespace vexil
