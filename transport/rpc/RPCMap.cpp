/*
 * Keeps procedures in a vector whose positions are their indices. Removal leaves a null slot, so
 * the other entries keep the index that callers may already know.
 */
#include "transport/rpc/RPCMap.h"

namespace vexil::net {

uint8_t RPCMap::IndexOfName(std::string_view name) const {
    const auto found =
        std::ranges::find_if(m_Entries, [name](const auto& entry) { return entry && entry->name == name; });
    return found != m_Entries.end() ? static_cast<uint8_t>(found - m_Entries.begin()) : kNoIndex;
}

NetSharedPtr<const RPCEntry> RPCMap::EntryAt(uint8_t index) const {
    return index < m_Entries.size() ? m_Entries[index] : nullptr;
}

bool RPCMap::Register(RPCEntry entry) {
    const size_t firstFree = std::find(m_Entries.begin(), m_Entries.end(), nullptr) - m_Entries.begin();
    // Without a gap, firstFree is the vector's size. At 255 entries that equals kNoIndex, so 254
    // is the last index given out.
    if (firstFree == kNoIndex || IndexOfName(entry.name) != kNoIndex) return false;
    Put(firstFree, std::move(entry));
    return true;
}

void RPCMap::RecordRemoteIndex(std::string_view name, uint8_t index) {
    // Clears the name's old slot first, or it could stand under two indices. With kNoIndex the
    // name is just forgotten.
    Remove(name);
    if (index != kNoIndex) Put(index, {.name = String(name)});
}

void RPCMap::Remove(std::string_view name) {
    if (const uint8_t index = IndexOfName(name); index != kNoIndex) m_Entries[index] = nullptr;
}

void RPCMap::Put(size_t index, RPCEntry entry) {
    // Index 5 in an empty map makes six slots, of which 0 to 4 stay null.
    if (index >= m_Entries.size()) m_Entries.resize(index + 1);
    m_Entries[index] = MakeShared<RPCEntry>(std::move(entry));
}

}  // namespace vexil::net
