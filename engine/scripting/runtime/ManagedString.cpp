/*
 * Converts text between the UTF-8 of native strings and the UTF-16 of managed ones, with explicit
 * lengths in both directions.
 */
#include "engine/scripting/runtime/ManagedString.h"

#include <algorithm>

#include "base/text/Unicode.h"

namespace vexil {

MonoString* MonoStringNew(std::string_view text) {
    std::u16string units;
    ConvertUTF8toUTF16(text, units);
    return mono_string_new_utf16(mono_domain_get(), reinterpret_cast<const mono_unichar2*>(units.data()),
                                 static_cast<int32_t>(units.size()));
}

std::string MonoStringToString(MonoString* text) {
    const std::u16string_view units = GetStringUnits(text);
    // A unit below 0x80 is the same single byte in UTF-8, so ASCII text, like an empty or null
    // string, is copied without the converter.
    if (std::ranges::all_of(units, [](char16_t unit) { return unit < 0x80; })) return {units.begin(), units.end()};

    return ConvertUTF16toUTF8(units);
}

std::u16string_view GetStringUnits(MonoString* text) {
    if (!text) return {};
    return {reinterpret_cast<const char16_t*>(mono_string_chars(text)), static_cast<size_t>(mono_string_length(text))};
}

}  // namespace vexil
