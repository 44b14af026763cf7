#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

namespace vexil {

/// Carries bytes from one thread to another in blocks of one size; only the very last may be shorter.
class BlockQueue {
public:
    using Block = std::vector<uint8_t>;
    static constexpr size_t kBlockSize = 131072;

    void Append(std::span<const uint8_t> bytes, bool isLast);
    /// Drops all that is queued or still to come.
    void Cancel();

    /// Waits for the next block. Nothing after the last.
    std::optional<Block> Take();
    /// Keeps the memory of a block for a later one.
    void Recycle(Block block);

private:
    static constexpr size_t kMostSpareBlocks = 4;

    Block NewBlock();

    std::mutex m_Mutex;
    std::condition_variable m_Changed;
    std::deque<Block> m_Blocks;
    std::vector<Block> m_SpareBlocks;
    bool m_HasEnded = false;
};

}  // namespace vexil
