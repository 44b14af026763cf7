#pragma once

#include <cstdint>
#include <string_view>

/// Global switches by which a GPU program picks one of its variants.
namespace vexil::ShaderKeywords {

/// One bit for each keyword index.
using Mask = uint32_t;

/// The index that all keywords share once the registry is full.
inline constexpr int kOverflowIndex = 31;

/// The index of a keyword, which is registered on first use. May be called on any thread.
int GetIndex(std::string_view keyword);

inline Mask GetBit(std::string_view keyword) {
    return Mask{1} << GetIndex(keyword);
}

void SetEnabled(Mask keywords, bool enabled);
Mask GetEnabled();

}  // namespace vexil::ShaderKeywords
