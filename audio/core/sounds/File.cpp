/*
 * Delivers a sound's bytes from disk, memory or callbacks through one reader with an optional
 * block buffer. `read` splits a request into portions, and `readPortion` serves each from the
 * block or from the medium. `m_Position` is where the reader stands and `m_BlockEnd` where the
 * medium stands; they differ while the block has bytes left. `seek` stays within the block if it
 * can, and otherwise moves the medium and empties the block.
 */
#include "audio/core/sounds/File.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>
#include <utility>

#include "base/File.h"

namespace Chime {
namespace {

static_assert(std::endian::native == std::endian::little, "numbers are read from files as they are");

class DiskFile final : public File {
public:
    using Stream = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;

    DiskFile(Stream stream, uint32_t offset, uint32_t size, uint32_t blockSize)
        : File(size, blockSize), m_Stream(std::move(stream)), m_Offset(offset) {
        // `openDisk` leaves the stream at its end after measuring it, so it has to go back to the
        // offset before the first read.
        seekMedium(0);
    }

private:
    CHIME_RESULT readMedium(void* buffer, uint32_t size, uint32_t& bytesRead) override {
        bytesRead = static_cast<uint32_t>(std::fread(buffer, 1, size, m_Stream.get()));
        // A short count alone is no failure, since the end of the stream gives one too; the error
        // flag tells them apart.
        return std::ferror(m_Stream.get()) ? kCorruptFile : kOk;
    }

    CHIME_RESULT seekMedium(uint32_t position) override {
        // Positions count from the offset: with an offset of 100, position 20 is byte 120 of the
        // stream.
        return std::fseek(m_Stream.get(), long{m_Offset} + position, SEEK_SET) == 0 ? kOk : kCannotSeek;
    }

    Stream m_Stream;
    uint32_t m_Offset;
};

class MemoryFile final : public File {
public:
    // `m_Copy` is declared before `m_Data` and so is built first, which lets `m_Data` point into
    // it.
    MemoryFile(const uint8_t* data, uint32_t size, bool copy)
        : File(size), m_Copy(data, data + (copy ? size : 0)), m_Data(copy ? m_Copy.data() : data) {}

private:
    CHIME_RESULT readMedium(void* buffer, uint32_t size, uint32_t& bytesRead) override {
        // There is no block here, so the reader and the medium stand at the same place and `tell`
        // is right for both.
        std::memcpy(buffer, m_Data + tell(), size);
        bytesRead = size;
        return kOk;
    }

    std::vector<uint8_t> m_Copy;
    const uint8_t* m_Data;
};

class CallbackFile final : public File {
public:
    CallbackFile(const CHIME_FILE_CALLBACKS& callbacks, uint32_t size, void* handle, void* userData, uint32_t blockSize)
        : File(size, blockSize), m_Callbacks(callbacks), m_Handle(handle), m_UserData(userData) {}

    ~CallbackFile() override {
        if (m_Callbacks.close) m_Callbacks.close(m_Handle, m_UserData);
    }

    // `File::seek` asks this first, which keeps `seekMedium` from calling a null callback.
    bool canSeek() const override { return m_Callbacks.seek != nullptr; }

private:
    CHIME_RESULT readMedium(void* buffer, uint32_t size, uint32_t& bytesRead) override {
        return m_Callbacks.read(m_Handle, buffer, size, bytesRead, m_UserData);
    }

    CHIME_RESULT seekMedium(uint32_t position) override { return m_Callbacks.seek(m_Handle, position, m_UserData); }

    CHIME_FILE_CALLBACKS m_Callbacks;
    void* m_Handle;
    void* m_UserData;
};

class EmptyFile final : public File {
public:
    explicit EmptyFile(uint32_t size) : File(size) {}

private:
    CHIME_RESULT readMedium(void*, uint32_t, uint32_t&) override { return kEndOfFile; }
};

}  // namespace

CHIME_RESULT File::openDisk(const char* path, uint32_t offset, uint32_t length, uint32_t blockSize,
                            std::unique_ptr<File>& file) {
    DiskFile::Stream stream(vexil::OpenFileWithMode(path, vexil::File::Mode::kRead), std::fclose);
    if (!stream) return kFileNotFound;
    // `File` can keep a block of its own, so a buffer in the stream would only add a copy. This
    // must come before any other use of the stream.
    std::setvbuf(stream.get(), nullptr, _IONBF, 0);

    if (std::fseek(stream.get(), 0, SEEK_END) != 0) return kCannotSeek;
    const long available = std::ftell(stream.get()) - long{offset};
    if (available < 0) return kEndOfFile;
    // With 1000 bytes on disk, an offset of 200 leaves 800, and a length of 500 then gives 500.
    const long size = std::min<long>(available, length != 0 ? length : UINT32_MAX);
    file = std::make_unique<DiskFile>(std::move(stream), offset, static_cast<uint32_t>(size), blockSize);
    return kOk;
}

std::unique_ptr<File> File::openMemory(const void* data, uint32_t size, bool copy) {
    return std::make_unique<MemoryFile>(static_cast<const uint8_t*>(data), size, copy);
}

CHIME_RESULT File::openCallbacks(const void* name, const CHIME_FILE_CALLBACKS& callbacks, uint32_t blockSize,
                                 std::unique_ptr<File>& file) {
    if (!callbacks.open || !callbacks.read) return kInvalidParameter;
    uint32_t size = 0;
    void* handle = nullptr;
    void* userData = nullptr;
    CHIME_TRY(callbacks.open(name, size, handle, userData));
    // From here on the file owns the handle and closes it when destroyed. If `open` fails, `close`
    // is not called.
    file = std::make_unique<CallbackFile>(callbacks, size, handle, userData, blockSize);
    return kOk;
}

std::unique_ptr<File> File::openEmpty(uint32_t size) {
    return std::make_unique<EmptyFile>(size);
}

CHIME_RESULT File::read(void* buffer, uint32_t size, uint32_t& bytesRead) {
    bytesRead = 0;
    // With 100 bytes left, a request for 300 delivers 100 and ends in `kEndOfFile`.
    const uint32_t available = std::min(size, getBytesLeft());
    CHIME_RESULT result = kOk;
    // A medium may deliver in portions; an empty one is its end.
    for (uint32_t portion = 1; result == kOk && portion > 0 && bytesRead < available; m_Position += portion) {
        result = readPortion(static_cast<uint8_t*>(buffer) + bytesRead, available - bytesRead, portion);
        bytesRead += portion;
    }
    return result == kOk && bytesRead < size ? kEndOfFile : result;
}

CHIME_RESULT File::readPortion(uint8_t* buffer, uint32_t size, uint32_t& bytesRead) {
    CHIME_RESULT result = kOk;
    if (m_Position == m_BlockEnd) {
        // With a block of 4096, a request for 100 fills the block first, while one for 10000 goes
        // straight into the caller's buffer. Without a block, every request goes straight there.
        const bool needsBlock = size < m_Block.size();
        const uint32_t wanted = needsBlock ? std::min(static_cast<uint32_t>(m_Block.size()), getBytesLeft()) : size;
        bytesRead = 0;
        result = readMedium(needsBlock ? m_Block.data() : buffer, wanted, bytesRead);
        // A medium that reports more than it was asked for would otherwise push the position past
        // the size.
        bytesRead = std::min(bytesRead, wanted);
        m_BlockEnd += bytesRead;
        // After a direct read the block no longer matches the bytes before `m_BlockEnd`, so it is
        // marked empty.
        m_BlockStart = needsBlock ? m_Position : m_BlockEnd;
        if (!needsBlock) return result;
    }
    bytesRead = std::min(size, m_BlockEnd - m_Position);
    std::copy_n(&m_Block[m_Position - m_BlockStart], bytesRead, buffer);
    // A failure behind these bytes is met again once they are used up.
    return bytesRead > 0 ? kOk : result;
}

CHIME_RESULT File::read(void* buffer, uint32_t size) {
    uint32_t bytesRead = 0;
    return read(buffer, size, bytesRead);
}

CHIME_RESULT File::seek(uint64_t position) {
    const auto target = static_cast<uint32_t>(std::min<uint64_t>(position, m_Size));
    // The end itself is included, because the medium already stands there. With a block from 4096
    // to 8192, going to 4200 or to 8192 changes only `m_Position`, even in a file that cannot
    // seek.
    if (target < m_BlockStart || target > m_BlockEnd) {
        if (!canSeek()) return target > m_Position ? skipAhead(target) : kCannotSeek;
        CHIME_TRY(seekMedium(target));
        // Emptied only once the medium has moved, so a failed seek leaves the position and the
        // block as they were.
        m_BlockStart = m_BlockEnd = target;
    }
    m_Position = target;
    return kOk;
}

CHIME_RESULT File::skipAhead(uint32_t position) {
    uint8_t skipped[1024];
    while (m_Position < position) CHIME_TRY(read(skipped, std::min<uint32_t>(sizeof skipped, position - m_Position)));
    return kOk;
}

}  // namespace Chime
