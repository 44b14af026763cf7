/*
 * Answers from two places: a pair of maps kept as mirror images of each other, and at most one
 * window whose IDs are computed from positions in a sorted list. Lookups ask the window first.
 * Both draw on the same highest ID, which only grows, so an ID that was removed is not given out
 * again.
 */
#include "engine/assets/Remapper.h"

#include <algorithm>

namespace vexil {
namespace {

constexpr InstanceID kStep = 2;

}  // namespace

InstanceID Remapper::GetOrCreateInstanceID(SerializedObjectIdentifier identifier) {
    if (m_Window && identifier.file == m_Window->file) {
        const std::vector<int32_t>& pathIDs = m_Window->pathIDs;
        // Without gaps it stands at its own number, and with gaps before that.
        const auto end = pathIDs.begin() + std::clamp<ptrdiff_t>(identifier.pathID, 0, std::ssize(pathIDs));
        // The path IDs ascend from 1, so path ID p never stands beyond position p and the search
        // can end there. With {1, 4, 5} and path ID 4, the last candidate is 5, so the binary
        // search finds 4 in second place and the ID is `base` + 4.
        const bool isAtEnd = end != pathIDs.begin() && end[-1] == identifier.pathID;
        const auto found = isAtEnd ? end - 1 : std::lower_bound(pathIDs.begin(), end, identifier.pathID);
        if (found == end || *found != identifier.pathID) return 0;
        return m_Window->base + kStep * static_cast<InstanceID>(found - pathIDs.begin() + 1);
    }
    if (const auto known = m_InstanceIDs.find(identifier); known != m_InstanceIDs.end()) return known->second;
    if (m_HighestInstanceID > INT32_MAX - kStep) return 0;

    m_HighestInstanceID += kStep;
    m_InstanceIDs.emplace(identifier, m_HighestInstanceID);
    m_Identifiers.emplace(m_HighestInstanceID, identifier);
    return m_HighestInstanceID;
}

std::optional<SerializedObjectIdentifier> Remapper::InstanceIDToSerializedObjectIdentifier(InstanceID id) const {
    if (IsInWindow(id)) {
        return SerializedObjectIdentifier{m_Window->file, m_Window->pathIDs[(id - m_Window->base) / kStep - 1]};
    }
    const auto known = m_Identifiers.find(id);
    return known != m_Identifiers.end() ? std::optional(known->second) : std::nullopt;
}

void Remapper::RemoveInstanceID(InstanceID id) {
    if (const auto entry = m_Identifiers.extract(id)) m_InstanceIDs.erase(entry.mapped());
}

void Remapper::RemoveObjects(FileIndex file, const std::function<bool(InstanceID)>& fits) {
    for (auto entry = m_InstanceIDs.lower_bound({file, INT32_MIN});
         entry != m_InstanceIDs.end() && entry->first.file == file;) {
        const InstanceID id = entry->second;
        // Steps on first, because the removal erases this entry and would invalidate the iterator.
        ++entry;
        if (fits(id)) RemoveInstanceID(id);
    }
}

void Remapper::RaiseHighestInstanceID(InstanceID id) {
    m_HighestInstanceID = std::max(m_HighestInstanceID, id);
}

bool Remapper::OpenWindow(FileIndex file, std::vector<int32_t> pathIDs) {
    // Computed in 64 bits, so that an overflow shows before anything changes. After a highest ID
    // of 10, three objects get 14, 16 and 18, with `base` 12 and `end` 18.
    const int64_t base = int64_t{m_HighestInstanceID} + kStep;
    const int64_t end = base + int64_t{kStep} * std::ssize(pathIDs);
    if (end > INT32_MAX) return false;
    m_Window = {file, static_cast<InstanceID>(base), static_cast<InstanceID>(end), std::move(pathIDs)};
    m_HighestInstanceID = m_Window->end;
    return true;
}

}  // namespace vexil
