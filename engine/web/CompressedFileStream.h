#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <span>

namespace vexil {

/// Decompresses the body of a package piece by piece; a subclass keeps the result. One thread feeds it, and any may
/// ask how far it is.
class CompressedFileStream {
public:
    CompressedFileStream();
    virtual ~CompressedFileStream();

    /// The first call must bring the 13 bytes of the LZMA header. Bytes past the end of the body are ignored.
    void Feed(std::span<const uint8_t> bytes);
    /// There is no more to feed; a body that is not whole by now is an error.
    void Finish();

    /// The first error, after which nothing more is decompressed; else null.
    const char* GetError() const { return m_Error; }
    void Fail(const char* error);

    size_t GetDecompressedSize() const { return m_DecompressedSize; }
    /// As the body announces it; 0 before the first bytes.
    size_t GetTotalSize() const { return m_TotalSize; }

protected:
    /// The bytes that follow the `GetDecompressedSize` earlier ones.
    virtual void WriteDecompressed(std::span<const uint8_t> bytes) = 0;
    /// The whole body has been written, without an error.
    virtual void Complete() = 0;
    /// Nothing more will be written, with or without an error.
    virtual void CleanUp() {}

private:
    struct Decoder;

    bool StartDecoder(std::span<const uint8_t> header);

    std::unique_ptr<Decoder> m_Decoder;
    size_t m_CompressedSize = 0;  ///< So far.
    std::atomic<size_t> m_TotalSize = 0;
    std::atomic<size_t> m_DecompressedSize = 0;
    std::atomic<const char*> m_Error = nullptr;
};

}  // namespace vexil
