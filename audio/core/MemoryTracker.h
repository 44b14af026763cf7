#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <utility>

namespace Chime {

/// Adds up the memory of the sounds and effects that it is shown, each once however often it meets them.
class MemoryTracker {
public:
    enum Category : uint32_t {
        kSamples = 0x1,  ///< Of sounds in memory, and those that streams have decoded ahead.
        kCodecs = 0x80,
        kEffectBuffers = 0x4000,

        kAllCategories = UINT32_MAX,
    };

    /// `bytes` is all that `owner` holds in that category.
    void add(const void* owner, Category category, size_t bytes) { m_Bytes[{owner, category}] = bytes; }

    /// In bytes. `categories` is a combination of `Category` bits.
    size_t getTotal(uint32_t categories = kAllCategories) const {
        size_t total = 0;
        for (const auto& [entry, bytes] : m_Bytes) {
            if (entry.second & categories) total += bytes;
        }
        return total;
    }

private:
    std::map<std::pair<const void*, Category>, size_t> m_Bytes;
};

}  // namespace Chime
