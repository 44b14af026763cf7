#pragma once

namespace vexil {

/// Puts the network view and the two network managers on the class list.
void UseNetworkClasses();

}  // namespace vexil
