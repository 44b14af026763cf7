#pragma once

namespace vexil {

/// Puts this module's classes on the class list.
void UseAssetClasses();

}  // namespace vexil
