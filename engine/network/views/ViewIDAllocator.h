#pragma once

#include <vector>

#include "engine/network/views/NetworkViewID.h"

namespace vexil {

/// Who may use which view IDs. The server gives out the numbers in batches, so that a player can create objects
/// without asking each time, and the batch of an ID tells who owns the view.
class ViewIDAllocator {
public:
    static constexpr int kDefaultBatchSize = 50;
    static constexpr int kDefaultMinimumAvailable = 100;

    struct Range {
        uint32_t first;
        uint32_t count;
    };

    /// Forgets all batches. `batchSize` is at least 1.
    void Reset(int batchSize, int minimumAvailable, int serverPlayerID, int ownPlayerID);

    int GetBatchSize() const { return m_BatchSize; }
    /// How many unused IDs a player should keep.
    int GetMinimumAvailable() const { return m_MinimumAvailable; }

    /// On the server: the index of a new batch.
    int AllocateBatch(int ownerPlayerID);

    // On a client.

    void AddBatch(int index);
    /// The numbers of this player's batches, from which new objects take theirs.
    std::vector<Range>& GetFreeRanges() { return m_FreeRanges; }

    void CountRequest() { ++m_PendingRequests; }
    void CountAnswer() { --m_PendingRequests; }
    int GetPendingRequests() const { return m_PendingRequests; }

    /// `kNoPlayer` for a batch that the server never gave out. To a client, all but its own IDs are the server's.
    int FindOwner(const NetworkViewID& id) const;

private:
    std::vector<int> m_BatchOwners;  ///< On the server, by batch index.
    std::vector<int> m_OwnBatches;   ///< On a client.
    std::vector<Range> m_FreeRanges;
    int m_BatchSize = kDefaultBatchSize;
    int m_MinimumAvailable = kDefaultMinimumAvailable;
    int m_PendingRequests = 0;
    int m_OwnPlayerID = kNoPlayer;
    int m_ServerPlayerID = kServerPlayerID;
};

}  // namespace vexil
