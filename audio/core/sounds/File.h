#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "audio/core/sounds/SoundTypes.h"

namespace Chime {

/// The bytes of one sound, wherever they are: what a codec reads from.
class File {
public:
    /// `length` 0 takes the rest of the file. `blockSize` is how many bytes are read at a time.
    static CHIME_RESULT openDisk(const char* path, uint32_t offset, uint32_t length, uint32_t blockSize,
                                 std::unique_ptr<File>& file);
    /// Without `copy`, the bytes must outlive the file.
    static std::unique_ptr<File> openMemory(const void* data, uint32_t size, bool copy);
    static CHIME_RESULT openCallbacks(const void* name, const CHIME_FILE_CALLBACKS& callbacks, uint32_t blockSize,
                                      std::unique_ptr<File>& file);
    /// Has a size and nothing to read.
    static std::unique_ptr<File> openEmpty(uint32_t size);

    File(const File&) = delete;
    File& operator=(const File&) = delete;
    virtual ~File() = default;

    uint32_t getSize() const { return m_Size; }
    uint32_t tell() const { return m_Position; }
    uint32_t getBytesLeft() const { return m_Size - m_Position; }
    virtual bool canSeek() const { return true; }

    /// `kEndOfFile` if fewer than `size` bytes were left; those are still delivered.
    CHIME_RESULT read(void* buffer, uint32_t size, uint32_t& bytesRead);
    CHIME_RESULT read(void* buffer, uint32_t size);

    /// Reads a little-endian number, or a structure of them without padding.
    template <class T>
    CHIME_RESULT readValue(T& value) {
        return read(&value, sizeof value);
    }

    /// A position beyond the end goes to the end. A file that cannot seek can still skip ahead.
    CHIME_RESULT seek(uint64_t position);

protected:
    explicit File(uint32_t size, uint32_t blockSize = 0) : m_Size(size), m_Block(blockSize) {}

    /// Never asked for anything beyond the size. May deliver less than `size`, and is then asked again.
    virtual CHIME_RESULT readMedium(void* buffer, uint32_t size, uint32_t& bytesRead) = 0;
    virtual CHIME_RESULT seekMedium(uint32_t /*position*/) { return kOk; }

private:
    /// Reads the rest of the block, or else the next one. Whole blocks come straight from the medium.
    CHIME_RESULT readPortion(uint8_t* buffer, uint32_t size, uint32_t& bytesRead);
    CHIME_RESULT skipAhead(uint32_t position);

    uint32_t m_Size;
    uint32_t m_Position = 0;
    // The block holds the bytes between these two positions. The medium goes on at the second.
    uint32_t m_BlockStart = 0;
    uint32_t m_BlockEnd = 0;
    std::vector<uint8_t> m_Block;
};

}  // namespace Chime
