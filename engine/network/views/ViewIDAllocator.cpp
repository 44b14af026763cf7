/*
 * Hands out view numbers in blocks of consecutive integers and finds the owner of a number by
 * dividing it by the batch size. The server appends owners to a list whose position is the batch
 * index. A client turns the indices it is given into free ranges.
 */
#include "engine/network/views/ViewIDAllocator.h"

namespace vexil {

void ViewIDAllocator::Reset(int batchSize, int minimumAvailable, int serverPlayerID, int ownPlayerID) {
    *this = {};
    m_BatchSize = batchSize;
    m_MinimumAvailable = minimumAvailable;
    m_ServerPlayerID = serverPlayerID;
    m_OwnPlayerID = ownPlayerID;
}

int ViewIDAllocator::AllocateBatch(int ownerPlayerID) {
    m_BatchOwners.push_back(ownerPlayerID);
    return static_cast<int>(m_BatchOwners.size()) - 1;
}

void ViewIDAllocator::AddBatch(int index) {
    const auto size = static_cast<uint32_t>(m_BatchSize);
    const uint32_t end = (static_cast<uint32_t>(index) + 1) * size;
    // With a size of 50, index 0 gives 1 to 49 and index 2 gives 100 to 149.
    const uint32_t first = std::max(end - size, 1u);  // Number 0 means that there is no ID.
    m_OwnBatches.push_back(index);
    if (first < end) m_FreeRanges.push_back({first, end - first});
}

int ViewIDAllocator::FindOwner(const NetworkViewID& id) const {
    if (id.IsSceneID()) return m_ServerPlayerID;

    const uint32_t batch = id.number / static_cast<uint32_t>(m_BatchSize);
    if (m_OwnBatches.empty()) return batch < m_BatchOwners.size() ? m_BatchOwners[batch] : kNoPlayer;
    const bool isOwn = std::ranges::find(m_OwnBatches, static_cast<int>(batch)) != m_OwnBatches.end();
    return isOwn ? m_OwnPlayerID : m_ServerPlayerID;
}

}  // namespace vexil
