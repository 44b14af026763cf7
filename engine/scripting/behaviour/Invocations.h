#pragma once

#include <string>

namespace vexil {

class MonoBehaviour;

/// Calls a parameterless method of the script after `delay` seconds of game time, and then every `repeatRate` seconds
/// unless that is 0. It does so even while the behaviour is disabled; a method that is missing is skipped.
void InvokeRepeating(MonoBehaviour& behaviour, const std::string& methodName, float delay, float repeatRate);

void CancelInvoke(MonoBehaviour& behaviour, const std::string& methodName);

}  // namespace vexil
