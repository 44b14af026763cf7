/*
 * Cuts appended bytes into blocks under one lock and hands them out in order. `Append` fills the
 * last block before it starts another, so `Take` can wait for a full front block or for the end,
 * when a short one may go out too.
 */
#include "engine/web/BlockQueue.h"

#include <algorithm>

namespace vexil {

BlockQueue::Block BlockQueue::NewBlock() {
    Block block;
    if (!m_SpareBlocks.empty()) {
        block = std::move(m_SpareBlocks.back());
        m_SpareBlocks.pop_back();
    }
    block.clear();
    block.reserve(kBlockSize);
    return block;
}

void BlockQueue::Append(std::span<const uint8_t> bytes, bool isLast) {
    const std::lock_guard lock(m_Mutex);
    if (m_HasEnded) return;
    while (!bytes.empty()) {
        // 300000 bytes make two blocks of 131072 and one of 37856, which waits for more bytes or
        // the end.
        if (m_Blocks.empty() || m_Blocks.back().size() == kBlockSize) m_Blocks.push_back(NewBlock());
        Block& block = m_Blocks.back();
        const size_t count = std::min(bytes.size(), kBlockSize - block.size());
        block.insert(block.end(), bytes.begin(), bytes.begin() + count);
        bytes = bytes.subspan(count);
    }
    m_HasEnded = isLast;
    m_Changed.notify_one();
}

void BlockQueue::Cancel() {
    const std::lock_guard lock(m_Mutex);
    m_Blocks.clear();
    // Makes later `Append` calls return at once and lets a waiting `Take` come back with nothing.
    m_HasEnded = true;
    m_Changed.notify_one();
}

std::optional<BlockQueue::Block> BlockQueue::Take() {
    std::unique_lock lock(m_Mutex);
    m_Changed.wait(lock, [&] { return m_HasEnded || (!m_Blocks.empty() && m_Blocks.front().size() == kBlockSize); });
    if (m_Blocks.empty()) return std::nullopt;
    Block block = std::move(m_Blocks.front());
    m_Blocks.pop_front();
    return block;
}

void BlockQueue::Recycle(Block block) {
    const std::lock_guard lock(m_Mutex);
    if (m_SpareBlocks.size() < kMostSpareBlocks) m_SpareBlocks.push_back(std::move(block));
}

}  // namespace vexil
