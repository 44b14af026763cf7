#pragma once

namespace vexil {

/// Puts the classes of this folder on the class list.
void UseAnimationClasses();

}  // namespace vexil
