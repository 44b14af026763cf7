#pragma once

#include "base/threads/Thread.h"
#include "engine/web/BlockQueue.h"
#include "engine/web/Cache.h"
#include "engine/web/CompressedFileStream.h"
#include "engine/web/PackageSource.h"
#include "engine/web/WebStreamHeader.h"

namespace vexil {

class CompressedFileStreamMemory;

/// A package that is decompressed, on a thread of its own, while it downloads. Main thread only.
class VexilWebStream final : public PackageSource {
public:
    struct Options {
        /// Unpacks into the download cache under this key, and not into memory.
        std::optional<DownloadKey> cacheKey;
        /// Whether files in memory are opened in the persistent manager as their levels are published.
        bool opensFiles = true;
        ThreadPriority priority = kNormalPriority;
    };

    static std::shared_ptr<VexilWebStream> Create(const Options& options);
    ~VexilWebStream() override;

    /// The next bytes of the package, from its header on.
    void AppendData(std::span<const uint8_t> bytes, bool isLast);
    /// The rest will never come. Levels that were published stay.
    void Abort();

    /// How many of the leading levels can be loaded. It grows only in `UpdateWebStreams`.
    size_t GetLevelsAvailable() const { return m_LevelsAvailable; }
    /// Whether those are as many as the package needs to start.
    bool IsReady() const { return m_HasHeader && m_LevelsAvailable >= m_Header.levelsNeeded; }
    /// Whether all has been decompressed and published.
    bool IsComplete() const { return m_IsPublished && !GetError(); }
    /// Whether the thread has ended, with the whole body or with an error.
    bool IsDone() const { return m_IsDone; }
    /// Null while all is well.
    const char* GetError() const { return m_Decompressor->GetError(); }
    /// How many bytes of the compressed body the thread has worked through.
    size_t GetBytesConsumed() const { return m_BytesConsumed; }

private:
    friend void UpdateWebStreams();

    explicit VexilWebStream(const Options& options);

    void Decompress();
    /// Answers the part of the first block that follows the header.
    std::span<const uint8_t> SkipHeader(std::span<const uint8_t> firstBlock);

    /// False once there is nothing more to publish.
    bool PublishLevels();
    size_t CountCompleteLevels() const;
    /// False while the directory cannot be read, or if the files are refused.
    bool OpenCompleteFiles();

    std::unique_ptr<CompressedFileStream> m_Decompressor;
    CompressedFileStreamMemory* m_Memory = nullptr;  ///< The same, unless it writes to the cache.
    bool m_OpensFiles;
    size_t m_LevelsAvailable = 0;
    bool m_IsPublished = false;  ///< All of it, with what belongs to no level.

    BlockQueue m_Input;
    Thread m_Thread;
    WebStreamHeader m_Header;  ///< The thread's, until `m_HasHeader`.
    std::atomic<bool> m_HasHeader = false;
    std::atomic<bool> m_IsDone = false;
    std::atomic<size_t> m_BytesConsumed = 0;
};

/// Publishes the levels that have become complete since the last frame.
void UpdateWebStreams();

}  // namespace vexil
