/*
 * Reads a version from left to right, each helper removing what it consumed from the front of the
 * text, and packs the parts into four-bit digits. The order of the calls therefore has to follow
 * the text.
 */
#include "engine/settings/NumericVersion.h"

#include "base/text/Strings.h"

namespace vexil {
namespace {

constexpr size_t kBuildDigits = 3;

/// Any character counts as a digit: its distance from '0'.
uint32_t TakeDigit(std::string_view& text) {
    if (text.empty()) return 0;
    // The cast wraps characters below '0': a '.' gives 254.
    const auto digit = static_cast<uint8_t>(text.front() - '0');
    text.remove_prefix(1);
    return digit;
}

uint32_t TakeDottedDigit(std::string_view& text) {
    if (!text.starts_with('.')) return 0;
    text.remove_prefix(1);
    return TakeDigit(text);
}

uint32_t TakeReleaseType(std::string_view& text) {
    // Text that ends before the letter counts as a release, so "4.7.0" becomes 0x04708000.
    const char letter = text.empty() ? 'r' : ToLower(text.front());
    if (!text.empty()) text.remove_prefix(1);
    switch (letter) {
        case 'd': return 0x2;
        case 'a': return 0x4;
        case 'b': return 0x6;
        case 'f':
        case 'r': return 0x8;
        default: return 0;
    }
}

/// One decimal digit to four bits.
uint32_t PackDecimal(uint32_t value, size_t digits) {
    // Higher digits are dropped: 123 in two digits gives 0x23, so a part cannot spill into its
    // neighbour.
    return digits == 0 ? 0 : PackDecimal(value / 10, digits - 1) << 4 | value % 10;
}

}  // namespace

uint32_t ParseNumericVersion(std::string_view version) {
    if (version.empty()) return 0;

    uint32_t major = TakeDigit(version);
    // A second digit is taken only if it is a real one, which keeps the dot for the minor part.
    if (!version.empty() && version.front() >= '0' && version.front() <= '9') major = major * 10 + TakeDigit(version);
    const uint32_t minor = TakeDottedDigit(version);
    const uint32_t patch = TakeDottedDigit(version);
    const uint32_t releaseType = TakeReleaseType(version);

    uint32_t build = 0;
    for (version = version.substr(0, kBuildDigits); !version.empty();) build = build * 10 + TakeDigit(version);

    return PackDecimal(major, 2) << 24 | PackDecimal(minor, 1) << 20 | PackDecimal(patch, 1) << 16 | releaseType << 12 |
           PackDecimal(build, kBuildDigits);
}

}  // namespace vexil
