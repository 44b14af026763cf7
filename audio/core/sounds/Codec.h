#pragma once

#include <memory>
#include <vector>

#include "audio/core/MemoryPool.h"
#include "audio/core/sounds/File.h"

namespace Chime {
class Codec;
class MemoryTracker;
class Music;
inline constexpr uint32_t kPluginVersion = 0x10100;
}  // namespace Chime

/// Describes a codec to the system's registry.
struct CHIME_CODEC_PLUGIN_DESC {
    const char* name = "";
    uint32_t version = Chime::kPluginVersion;
    Chime::SoundType type = Chime::SoundType::kUnknown;
    bool defaultAsStream = false;
    bool readsAllAtOpen = false;     ///< It does not touch its file afterwards.
    bool onlyWhenSuggested = false;  ///< It is never offered a file of unknown type.
    std::unique_ptr<Chime::Codec> (*create)(Chime::File& file) = nullptr;
};

namespace Chime {

/// Turns a file into samples. A subclass decodes in whatever portions suit it; readers may ask for any amount.
class Codec {
public:
    /// The factory for a subclass's description.
    template <class T>
    static std::unique_ptr<Codec> create(File& file) {
        return std::make_unique<T>(file);
    }

    /// `file` must outlive the codec.
    explicit Codec(File& file) : m_File(file) {}
    Codec(const Codec&) = delete;
    Codec& operator=(const Codec&) = delete;
    virtual ~Codec() = default;

    /// Before `open`, for a codec that makes its own sound. In hertz.
    void setOutputRate(int rate) { m_OutputRate = rate; }
    /// Reads the header and goes to the first frame. `kUnsupportedFormat` passes the file on to the next codec.
    virtual CHIME_RESULT open(CHIME_MODE mode, const CHIME_CREATESOUNDEXINFO& info) = 0;

    const CHIME_CODEC_WAVE_INFO& getWaveInfo() const { return m_WaveInfo; }
    const std::vector<SyncPoint>& getSyncPoints() const { return m_SyncPoints; }
    const std::vector<Tag>& getTags() const { return m_Tags; }
    virtual void getMemoryUsed(MemoryTracker& tracker) const;
    /// Null unless it plays from a score.
    virtual Music* getMusic() { return nullptr; }
    /// Whether the bytes from `getDataStart` on are just what `read` delivers.
    virtual CHIME_RESULT canPointToMemory() const { return kCannotPointToMemory; }
    uint32_t getDataStart() const { return m_DataStart; }

    /// Fills `buffer` in the wave info's format. With `kEndOfFile` or another failure, part of it may be filled.
    CHIME_RESULT readBuffered(void* buffer, uint32_t size, uint32_t& bytesRead);
    /// Makes the next read start exactly at a frame, or with `kTimeRawBytes` at a byte of the encoded samples. Other
    /// units, and bytes for a codec that cannot resume at one, are `kUnsupportedFormat`.
    CHIME_RESULT seek(uint32_t position, TimeUnit unit = kTimeFrames);
    /// How many bytes of the encoded samples have been taken from the file.
    uint32_t getRawPosition() const { return m_File.tell() - m_DataStart; }

    /// Decodes one portion: at most `size` bytes, or exactly one block for a codec that has set a block size.
    virtual CHIME_RESULT read(void* buffer, uint32_t size, uint32_t& bytesRead) = 0;

protected:
    virtual CHIME_RESULT setPosition(uint32_t frame) = 0;
    virtual CHIME_RESULT setRawPosition(uint32_t /*byte*/) { return kUnsupportedFormat; }

    /// For `open`; the sound takes over the tags.
    void addTag(Tag tag) { m_Tags.push_back(std::move(tag)); }
    /// For a codec whose `read` always delivers this many bytes.
    void setDecodedBlockSize(uint32_t bytes) { m_Block.resize(bytes); }
    /// Decodes and drops, to get from the start of a block to a frame within it.
    CHIME_RESULT discard(uint32_t bytes);

    File& m_File;
    uint32_t m_DataStart = 0;  ///< Where in the file the samples begin.
    int m_OutputRate = 44100;
    CHIME_CODEC_WAVE_INFO m_WaveInfo;
    std::vector<SyncPoint> m_SyncPoints;

private:
    CHIME_RESULT readFromBlock(uint8_t* buffer, uint32_t size, uint32_t& bytesRead);

    std::vector<Tag> m_Tags;
    PoolVector<uint8_t> m_Block;
    uint32_t m_BlockPosition = 0;  ///< The bytes from here to `m_BlockEnd` are still to be delivered.
    uint32_t m_BlockEnd = 0;
};

}  // namespace Chime
