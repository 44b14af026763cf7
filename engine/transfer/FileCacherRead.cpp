/*
 * Reads a file in blocks and keeps recent ones in memory, while a pool shared by all these caches
 * limits the open files. Locking a block looks in the store first and goes to disk only on a miss;
 * a direct read skips the store. Both end in ReadFromDisk, which has the pool reopen the file if
 * it was closed in the meantime. Lock counts protect blocks in use from eviction, so each lock
 * needs its unlock.
 */
#include "engine/transfer/FileCacherRead.h"

#include <algorithm>
#include <array>

#include "base/FileSystem.h"
#include "base/Log.h"

namespace vexil {
namespace {

/// Bounds the file descriptors of all caches together by closing the least recently used file.
class OpenFilePool {
public:
    bool OpenFileCached(File& file, const std::string& path) {
        auto slot = std::ranges::find(m_Slots, &file, &Slot::file);
        if (slot == m_Slots.end()) {
            // An empty slot has a last use of 0, lower than that of any filled slot, so free slots
            // are taken before an open file is closed.
            slot = std::ranges::min_element(m_Slots, {}, &Slot::lastUse);
            Release(*slot);
            if (!file.Open(path, File::Mode::kRead, File::kSilent)) {
                LogError("Could not open file " + path + " for read");
                return false;
            }
        }
        *slot = {&file, ++m_UseCounter};
        return true;
    }

    void CloseCachedFile(File& file) {
        if (const auto slot = std::ranges::find(m_Slots, &file, &Slot::file); slot != m_Slots.end()) Release(*slot);
    }

private:
    struct Slot {
        File* file = nullptr;
        uint64_t lastUse = 0;
    };

    static void Release(Slot& slot) {
        if (slot.file) slot.file->Close();
        slot = {};
    }

    std::array<Slot, FileCacherRead::kMaxOpenFiles> m_Slots{};
    uint64_t m_UseCounter = 0;
};

constinit OpenFilePool gOpenFiles;

}  // namespace

FileCacherRead::FileCacherRead(const std::string& path, size_t blockSize, size_t maxBlocks)
    : m_Path(PathToAbsolutePath(path)),
      m_FileSize(vexil::GetFileLength(m_Path)),
      m_BlockSize(blockSize),
      m_MaxBlocks(maxBlocks) {}

FileCacherRead::~FileCacherRead() {
    // The pool holds a pointer to m_File, which must be gone before the file is destroyed.
    gOpenFiles.CloseCachedFile(m_File);
}

std::span<const uint8_t> FileCacherRead::LockCacheBlock(size_t index) {
    auto block = FindBlock(index);
    if (block == m_Blocks.end()) {
        // If every block is locked, nothing is evicted and the store grows past its limit;
        // UnlockCacheBlock shrinks it again.
        if (m_Blocks.size() >= m_MaxBlocks) EvictBlock();
        block = m_Blocks.insert(m_Blocks.end(), {.index = index, .data = std::vector<uint8_t>(GetBlockLength(index))});
        block->isComplete = ReadFromDisk(block->data.data(), index * m_BlockSize, block->data.size());
    }
    block->lastUse = ++m_UseCounter;
    ++block->lockCount;
    // The span stays valid when m_Blocks grows or erases another block, because moving a vector
    // keeps its heap buffer.
    return block->data;
}

void FileCacherRead::UnlockCacheBlock(size_t index) {
    const auto block = FindBlock(index);
    if (--block->lockCount > 0) return;
    // Dropping the zero-filled block makes the next lock try the disk again.
    if (!block->isComplete) {
        m_Blocks.erase(block);
    } else if (m_Blocks.size() > m_MaxBlocks) {
        EvictBlock();
    }
}

void FileCacherRead::DirectRead(void* destination, size_t position, size_t count) {
    if (position > m_FileSize || m_FileSize - position < count) {
        DebugLog("m_FileSize - position < size", kLogFatalError);
    }
    ReadFromDisk(destination, position, count);
}

std::vector<FileCacherRead::CacheBlock>::iterator FileCacherRead::FindBlock(size_t index) {
    return std::ranges::find(m_Blocks, index, &CacheBlock::index);
}

void FileCacherRead::EvictBlock() {
    // Pairs compare the lock count first, so a locked block comes out as the minimum only when no
    // block is unlocked.
    const auto unlockedThenOldest = [](const CacheBlock& block) { return std::pair(block.lockCount, block.lastUse); };
    const auto victim = std::ranges::min_element(m_Blocks, {}, unlockedThenOldest);
    if (victim != m_Blocks.end() && victim->lockCount == 0) m_Blocks.erase(victim);
}

bool FileCacherRead::ReadFromDisk(void* destination, size_t position, size_t count) {
    const bool isOpen = gOpenFiles.OpenFileCached(m_File, m_Path);
    const size_t bytesRead = isOpen ? m_File.Read(position, destination, count) : 0;
    if (bytesRead == count) return true;
    std::fill_n(static_cast<uint8_t*>(destination) + bytesRead, count - bytesRead, uint8_t{0});
    LogError("Could not read " + std::to_string(count) + " bytes at offset " + std::to_string(position) + " of " +
             m_Path);
    return false;
}

}  // namespace vexil
