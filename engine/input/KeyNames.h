#pragma once

#include <string>
#include <string_view>

namespace vexil {

/// Key codes run from 0, which is no key, and cover keys, mouse buttons and joystick buttons.
constexpr int kKeyCount = 530;
constexpr int kFirstMouseButtonKey = 323;

/// 0 for an unknown name. Case matters.
int StringToKey(std::string_view name);
/// Empty for a code without a name.
std::string KeyToString(int key);

}  // namespace vexil
