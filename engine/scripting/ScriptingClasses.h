#pragma once

namespace vexil {

/// Puts the script classes and their manager on the class list.
void UseScriptingClasses();

}  // namespace vexil
