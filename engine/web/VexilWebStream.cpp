/*
 * Takes a package as it downloads, decompresses it on a thread of its own and publishes its levels
 * from `UpdateWebStreams`. Input passes through a queue to the thread, which strips the header and
 * feeds the decompressor. The publishing side watches the decompressed size. A package in memory
 * gives out its levels one by one, one bound for the disk cache all at the end.
 */
#include "engine/web/VexilWebStream.h"

#include <algorithm>

#include "engine/assets/PersistentManager.h"
#include "engine/web/CompressedFileStreamDiskCache.h"
#include "engine/web/CompressedFileStreamMemory.h"
#include "engine/web/WebStreamErrors.h"

namespace vexil {
namespace {

/// The streams that may still have levels to publish.
std::vector<std::weak_ptr<VexilWebStream>> gUnpublishedStreams;

}  // namespace

std::shared_ptr<VexilWebStream> VexilWebStream::Create(const Options& options) {
    std::shared_ptr<VexilWebStream> stream(new VexilWebStream(options));
    gUnpublishedStreams.push_back(stream);
    return stream;
}

VexilWebStream::VexilWebStream(const Options& options) : m_OpensFiles(options.opensFiles) {
    if (options.cacheKey) {
        m_Decompressor = std::make_unique<CompressedFileStreamDiskCache>(*options.cacheKey);
    } else {
        // `m_Memory` stays null for a cached package, and the methods below tell the two kinds
        // apart by it.
        m_Decompressor.reset(m_Memory = new CompressedFileStreamMemory);
    }
    m_Thread.SetPriority(options.priority);
    if (!m_Thread.Run([this] { Decompress(); })) {
        m_Decompressor->Fail(web_errors::kBadBody);
        // No thread will set this, and the error must be seen as final.
        m_IsDone = true;
    }
}

VexilWebStream::~VexilWebStream() {
    // The order matters: the thread must have ended before members go, and the paths must be
    // withdrawn while the decompressor still holds the blocks.
    Abort();
    m_Thread.WaitForExit();
    RemoveFiles();
}

void VexilWebStream::AppendData(std::span<const uint8_t> bytes, bool isLast) {
    m_Input.Append(bytes, isLast);
}

void VexilWebStream::Abort() {
    // Set before the queue is cancelled, so the thread finds the error whatever `Take` answers.
    m_Decompressor->Fail(web_errors::kBadLength);
    m_Input.Cancel();
}

// The thread

void VexilWebStream::Decompress() {
    while (!GetError()) {
        std::optional<BlockQueue::Block> block = m_Input.Take();
        if (!block) break;
        // After a bad header the span is empty and the error is set, so `Feed` returns at once.
        const std::span<const uint8_t> bytes = m_HasHeader ? *block : SkipHeader(*block);
        m_Decompressor->Feed(bytes);
        m_BytesConsumed += bytes.size();
        m_Input.Recycle(std::move(*block));
    }

    // A level that ends past the body would be waited for for ever.
    if (m_HasHeader && CountCompleteLevels() < m_Header.levels.size()) m_Decompressor->Fail(web_errors::kBadLength);
    m_Decompressor->Finish();
    m_Input.Cancel();
    // Last, so that whoever sees it also finds the outcome of `Finish`.
    m_IsDone = true;
}

std::span<const uint8_t> VexilWebStream::SkipHeader(std::span<const uint8_t> firstBlock) {
    if (m_Header.Parse(firstBlock) != WebStreamHeader::ParseResult::kParsed) {
        m_Decompressor->Fail(web_errors::kBadHeader);
        return {};
    }
    // Set after parsing, as `PublishLevels` reads the header only once this is true.
    m_HasHeader = true;
    return firstBlock.subspan(m_Header.size);
}

// Publishing

size_t VexilWebStream::CountCompleteLevels() const {
    const size_t size = m_Decompressor->GetDecompressedSize();
    const auto isMissing = [&](const WebStreamHeader::Level& level) { return level.decompressedEnd > size; };
    // Levels count in order: with ends at 100, 500 and 300 and 350 bytes there, the answer is 1.
    return std::ranges::find_if(m_Header.levels, isMissing) - m_Header.levels.begin();
}

bool VexilWebStream::OpenCompleteFiles() {
    const std::optional<PackageDirectory> directory = m_Memory->ParseDirectory();
    if (!directory || !m_OpensFiles) return directory.has_value();

    PersistentManager& persistent = AccessPersistentManager();
    const auto lock = persistent.Lock();
    // Only the first call adds the names; later ones open what has been completed since.
    if (GetPaths().empty() && !AddFiles(GetFileNames(*directory))) {
        m_Decompressor->Fail(web_errors::kTakenName);
        return false;
    }
    // Read after the caller counted the levels, so it covers at least those.
    const size_t size = m_Memory->GetDecompressedSize();
    for (const auto& [name, file] : *directory) {
        const std::string& path = GetPaths().at(name);
        if (file.end > size || persistent.IsFileOpen(path)) continue;
        persistent.OpenSerializedFileFromCache(path, m_Memory->GetBlocks(file), file.end, file.start);
    }
    return true;
}

bool VexilWebStream::PublishLevels() {
    // Read first: the thread may still fail between the two.
    const bool isDone = IsDone();
    if (GetError()) return false;
    if (!m_HasHeader) return true;

    const size_t complete = CountCompleteLevels();
    const bool hasNews = isDone || (m_Memory && complete > m_LevelsAvailable);
    // If the directory is not complete yet, nothing changes and the next update tries again.
    if (hasNews && (!m_Memory || OpenCompleteFiles())) {
        m_LevelsAvailable = complete;
        m_IsPublished = isDone;
    }
    // False takes the stream off the list, as do an error and the stream's end.
    return !m_IsPublished;
}

void UpdateWebStreams() {
    std::erase_if(gUnpublishedStreams, [](const std::weak_ptr<VexilWebStream>& entry) {
        const std::shared_ptr stream = entry.lock();
        return !stream || !stream->PublishLevels();
    });
}

}  // namespace vexil
