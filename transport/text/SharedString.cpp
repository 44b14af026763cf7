/*
 * Formats printf-style texts for sharing, and matches dotted addresses against a text used as a
 * pattern.
 */
#include "transport/text/SharedString.h"

#include <algorithm>

#include "base/text/Strings.h"
#include "transport/address/SystemAddress.h"

namespace vexil::net {

SharedString SharedString::Format(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = VFormat(format, arguments);
    va_end(arguments);
    return SharedString(std::string_view(text).substr(0, kMaxFormattedLength));
}

bool SharedString::MatchesAddress(std::string_view address) const {
    if (address.empty() || address.size() > SystemAddress::kMaxDottedLength) return false;

    const std::string_view pattern = View();
    const auto [inPattern, inAddress] = std::ranges::mismatch(pattern, address);
    if (inPattern == pattern.end()) return inAddress == address.end();
    // The '*' must stand for at least one character, so "192.168.*" does not fit "192.168.".
    return *inPattern == '*' && inAddress != address.end();
}

}  // namespace vexil::net
