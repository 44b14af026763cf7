#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace vexil {

using StoredValue = std::variant<int32_t, float, std::string>;
using ValueList = std::vector<StoredValue>;

/// "VXVL" and a count, then each value as a kind byte (0 integer, 1 float, 2 text) and four bytes: the number, or the
/// length of the text that follows. All little-endian.
std::string ArchiveValues(const ValueList& values);

/// Nothing unless `bytes` is exactly one well-formed archive. Safe on data from anyone.
std::optional<ValueList> UnarchiveValues(std::string_view bytes);

/// A number as the shortest text that reads back the same, in any locale.
std::string ToText(const StoredValue& value);

}  // namespace vexil
