#pragma once

#include <algorithm>
#include <array>
#include <concepts>
#include <cstring>

#include "transport/address/NetworkID.h"
#include "transport/wire/Payload.h"
#include "transport/wire/Uint24.h"

namespace vexil::net {

/// The buffer that every message is written to and read from. Bits fill each byte from the top down, fields need not
/// start on a byte, and numbers go most significant byte first. Up to 256 bytes need no heap.
///
/// A read answers false, and leaves its result alone, when the stream has too few bits left.
class BitStream {
public:
    static constexpr size_t kInlineBytes = 256;

    BitStream() = default;
    explicit BitStream(size_t initialBytes);
    /// Without `copy` the stream reads the caller's bytes in place; it copies them if it is ever written to.
    explicit BitStream(BitSpan source, bool copy = false);
    explicit BitStream(ByteSpan source, bool copy = false) : BitStream(BitSpan(source), copy) {}
    BitStream(const BitStream& other) { *this = other; }
    BitStream& operator=(const BitStream& other);
    ~BitStream();

    BitSpan Bits() const { return {m_Data, m_WriteOffset}; }
    ByteSpan Bytes() const { return Bits().Bytes(); }
    Payload CopyOut() const { return Payload(Bits()); }

    // Offsets and sizes, in bits.
    size_t GetWriteOffset() const { return m_WriteOffset; }
    size_t GetReadOffset() const { return m_ReadOffset; }
    size_t GetUnreadBits() const { return m_WriteOffset - std::min(m_ReadOffset, m_WriteOffset); }
    size_t GetCapacity() const { return m_Capacity; }

    /// Empties the stream and keeps its storage.
    void Reset() { m_WriteOffset = m_ReadOffset = 0; }
    void ResetReadPointer() { m_ReadOffset = 0; }
    void SetWriteOffset(size_t bits);
    void IgnoreBits(size_t count) { m_ReadOffset += std::min(count, GetUnreadBits()); }
    void IgnoreBytes(size_t count) { IgnoreBits(std::min(count, GetUnreadBits()) * 8); }
    void AlignWrite() {
        if (m_WriteOffset % 8 != 0) WriteZeros(8 - m_WriteOffset % 8);
    }
    void AlignRead() { m_ReadOffset = BitsToBytes(m_ReadOffset) * 8; }

    void WriteBit(bool bit);
    void WriteOneBit() { WriteBit(true); }
    void WriteZeroBit() { WriteBit(false); }
    /// Of a last, partial byte, `rightAligned` takes the low bits in place of the high ones.
    void WriteBits(const uint8_t* source, size_t count, bool rightAligned = true);
    void WriteBits(BitSpan source) { WriteBits(source.data, source.bits, false); }
    void WriteBytes(ByteSpan source);
    void WriteAlignedBytes(ByteSpan source);
    /// Moves up to `count` unread bits of `other` here.
    void WriteFromStream(BitStream& other, size_t count);
    /// Appends zeros until the stream has at least that many bytes.
    void PadToByteLength(size_t bytes);

    /// For callers who know that a bit is left; past the end it reads as 0.
    bool ReadBit();
    bool ReadSingleBit(bool& bit);
    /// False for a count of 0.
    bool ReadBits(uint8_t* destination, size_t count, bool rightAligned = true);
    bool ReadBytes(std::span<uint8_t> destination);
    /// False for no bytes. The stream stays aligned even when the read fails.
    bool ReadAlignedBytes(std::span<uint8_t> destination);
    /// The same without a copy, and no bytes are no failure. The view lasts until the stream is written to.
    bool ViewAlignedBytes(size_t count, ByteSpan& view);

    void WriteUInt8(uint8_t value) { WriteBigEndian(value); }
    void WriteUInt16(uint16_t value) { WriteBigEndian(value); }
    void WriteUInt32(uint32_t value) { WriteBigEndian(value); }
    void WriteUInt64(uint64_t value) { WriteBigEndian(value); }
    void WriteFloatBigEndian(float value) { WriteBigEndian(value); }
    void WriteDoubleBigEndian(double value) { WriteBigEndian(value); }
    bool ReadUInt8(uint8_t& value) { return ReadBigEndian(value); }
    bool ReadUInt16(uint16_t& value) { return ReadBigEndian(value); }
    bool ReadUInt32(uint32_t& value) { return ReadBigEndian(value); }
    bool ReadUInt64(uint64_t& value) { return ReadBigEndian(value); }
    bool ReadFloatBigEndian(float& value) { return ReadBigEndian(value); }
    bool ReadDoubleBigEndian(double& value) { return ReadBigEndian(value); }

    // The same for headers, whose fields start on a byte and so are plain copies. They do not align the stream.
    void WriteAlignedUInt8(uint8_t value) { WriteBigEndian(value); }
    void WriteAlignedUInt16(uint16_t value) { WriteBigEndian(value); }
    void WriteAlignedUInt32(uint32_t value) { WriteBigEndian(value); }
    bool ReadAlignedUInt8(uint8_t& value) { return ReadBigEndian(value); }
    bool ReadAlignedUInt16(uint16_t& value) { return ReadBigEndian(value); }
    bool ReadAlignedUInt32(uint32_t& value) { return ReadBigEndian(value); }

    /// Sequence numbers start on a byte and go low byte first.
    void WriteUInt24(Uint24 value);
    bool ReadUInt24(Uint24& value);

    /// Spends one bit on each byte, from the last one back, that is all zeros (unsigned) or all ones (signed).
    void WriteCompressedBytes(ByteSpan source, bool isUnsigned = true);
    bool ReadCompressedBytes(std::span<uint8_t> destination, bool isUnsigned = true);
    /// Compresses the big-endian bytes, so it is zeros at the low end that are saved: 0 takes 8 bits, but 1 takes 33.
    void WriteCompressedUInt32(uint32_t value);
    bool ReadCompressedUInt32(uint32_t& value);

    // System indices are not sent, and reading leaves them alone.
    void WriteSystemAddress(const SystemAddress& address);
    void WriteGUID(const NetGUID& guid) { WriteUInt64(guid.value); }
    void WriteNetworkID(const NetworkID& id);
    bool ReadSystemAddress(SystemAddress& address);
    bool ReadGUID(NetGUID& guid) { return ReadUInt64(guid.value); }
    bool ReadNetworkID(NetworkID& id);

private:
    template <class Number>
    using BytesFor = std::array<uint8_t, sizeof(Number)>;

    template <size_t kCount>
    static std::array<uint8_t, kCount> ReverseBytes(std::array<uint8_t, kCount> bytes) {
        std::ranges::reverse(bytes);
        return bytes;
    }

    template <class Number>
    void WriteBigEndian(Number value) {
        WriteBytes(ReverseBytes(std::bit_cast<BytesFor<Number>>(value)));
    }

    template <class Number>
    bool ReadBigEndian(Number& value) {
        BytesFor<Number> bytes;
        if (!ReadBytes(bytes)) return false;
        value = std::bit_cast<Number>(ReverseBytes(bytes));
        return true;
    }

    /// The storage, with room for `count` more bits.
    uint8_t* GrowToFit(size_t count) {
        if (!m_Storage || m_WriteOffset + count > m_Capacity) Grow(m_WriteOffset + count);
        return m_Storage;
    }
    void Grow(size_t neededBits);
    void SetCapacity(size_t bits);
    void WriteZeros(size_t count);

    size_t m_WriteOffset = 0;
    size_t m_ReadOffset = 0;
    size_t m_Capacity = kInlineBytes * 8;
    uint8_t* m_Storage = m_Inline;     ///< The inline buffer or a heap block; null over a caller's bytes.
    const uint8_t* m_Data = m_Inline;  ///< The storage, or the caller's bytes.
    uint8_t m_Inline[kInlineBytes];
};

inline void BitStream::WriteBytes(ByteSpan source) {
    if (source.empty()) return;
    if (m_WriteOffset % 8 != 0) return WriteBits(source);
    std::memcpy(GrowToFit(source.size() * 8) + m_WriteOffset / 8, source.data(), source.size());
    m_WriteOffset += source.size() * 8;
}

inline bool BitStream::ReadBytes(std::span<uint8_t> destination) {
    if (m_ReadOffset % 8 != 0 && !destination.empty()) return ReadBits(destination.data(), destination.size() * 8);
    if (destination.size() > GetUnreadBits() / 8) return false;
    std::copy_n(m_Data + m_ReadOffset / 8, destination.size(), destination.data());
    m_ReadOffset += destination.size() * 8;
    return true;
}

}  // namespace vexil::net
