#pragma once

#include <string>

namespace vexil {

class GameObject;

// Both raise a `VexilException` for a tag that is not defined.
const std::string& GetTagName(const GameObject& gameObject);
bool HasTagNamed(const GameObject& gameObject, const std::string& name);

}  // namespace vexil
