/*
 * Makes the keys for binding lookups and stores each hash back through `cachedHash`, so that later
 * visits to the same record skip the strings.
 */
#include "engine/animation/binding/BindingKey.h"

namespace vexil {
namespace {

/// The ELF symbol hash, over signed bytes.
uint32_t HashBindingString(std::string_view text) {
    uint32_t hash = 0;
    for (const char byte : text) {
        hash = hash * 16 + static_cast<int8_t>(byte);
        const uint32_t top = hash & 0xF0000000;
        // Clears the top four bits and folds them into bits 4 to 7.
        hash ^= top ^ (top >> 24);
    }
    return hash;
}

}  // namespace

BindingKey BindingKey::Make(std::string_view path, ClassID classID, std::string_view attribute, PPtr<Object> script,
                            uint32_t& cachedHash) {
    if (cachedHash == 0) {
        const uint32_t hash = HashBindingString(path) ^ static_cast<uint32_t>(classID) ^ HashBindingString(attribute);
        // 0 means "not hashed yet", so a real 0 becomes 1.
        cachedHash = std::max(hash, 1u);
    }
    return {cachedHash, classID, script, path, attribute};
}

}  // namespace vexil
