/*
 * Packs fields bit by bit into a growing buffer and reads them back in the same order. Writes go
 * through GrowToFit, which moves a stream from its inline buffer, or from a caller's bytes, to
 * larger storage when needed. Reads go through m_Data, which points at whichever of these holds
 * the bits, and stop at the write offset. The address, id and compressed forms are built from
 * these basic reads and writes, so each reader must mirror its writer field by field.
 */
#include "transport/wire/BitStream.h"

namespace vexil::net {
namespace {

/// The storage doubles up to this many bits, and from there grows by as many.
constexpr size_t kGrowthStep = 1 << 20;

// A mask of the highest `count` bits of a byte, for counts from 0 to 8: for 3, 0xFF00 >> 3 is
// 0x1FE0, which is cut to 0xE0.
constexpr uint8_t TopBits(size_t count) {
    return static_cast<uint8_t>(0xFF00 >> count);
}

/// The byte that the compressed form leaves out: the sign, repeated.
constexpr uint8_t SignByte(bool isUnsigned) {
    return isUnsigned ? 0x00 : 0xFF;
}

}  // namespace

BitStream::BitStream(size_t initialBytes) {
    SetCapacity(initialBytes * 8);
}

// A null m_Storage marks bytes that belong to the caller. The first write then finds no storage,
// and Grow copies them before anything is changed.
BitStream::BitStream(BitSpan source, bool copy)
    : m_WriteOffset(source.bits), m_Capacity(BitsToBytes(source.bits) * 8), m_Storage(nullptr), m_Data(source.data) {
    if (copy) SetCapacity(m_Capacity);
}

BitStream& BitStream::operator=(const BitStream& other) {
    // Reset would otherwise empty the source before it is copied.
    if (this == &other) return *this;
    Reset();
    // Writing the bits gives this stream its own copy, even when the other one reads a caller's
    // bytes in place.
    WriteBits(other.Bits());
    m_ReadOffset = other.m_ReadOffset;
    return *this;
}

BitStream::~BitStream() {
    if (m_Storage != m_Inline) Free(m_Storage);
}

void BitStream::Grow(size_t neededBits) {
    // The capacity may end inside a byte. With 3001 bits there are 376 bytes, so 3005 bits still
    // fit without a new block.
    if (m_Storage && BitsToBytes(neededBits) <= BitsToBytes(m_Capacity)) return;
    // Needing 3000 bits makes room for 6000, so that a run of small writes does not reallocate
    // each time.
    SetCapacity(neededBits + std::min(neededBits, kGrowthStep));
}

void BitStream::SetCapacity(size_t bits) {
    const size_t bytes = std::max(BitsToBytes(bits), kInlineBytes);
    // A heap block is resized and stays on the heap. Inline or borrowed bytes are copied by hand,
    // as they cannot be reallocated.
    if (m_Storage && m_Storage != m_Inline) {
        m_Storage = static_cast<uint8_t*>(Reallocate(m_Storage, bytes));
    } else {
        m_Storage = bytes == kInlineBytes ? m_Inline : static_cast<uint8_t*>(Allocate(bytes));
        // Bytes() still reads the old place here, so m_Data must not be switched until the copy is
        // done.
        if (m_Storage != m_Data) std::ranges::copy(Bytes(), m_Storage);
    }
    m_Data = m_Storage;
    m_Capacity = std::max(bits, kInlineBytes * 8);
}

void BitStream::SetWriteOffset(size_t bits) {
    // Beyond the capacity the gap is filled with zeros. Within it just the offset moves, and bits
    // passed over keep whatever the storage holds.
    if (bits > m_Capacity) return WriteZeros(bits - m_WriteOffset);
    m_WriteOffset = bits;
}

void BitStream::WriteZeros(size_t count) {
    uint8_t* const storage = GrowToFit(count);
    // The rest of a partly used byte may hold stale bits, which the fill below does not reach as
    // it starts at the next whole byte.
    if (m_WriteOffset % 8 != 0) storage[m_WriteOffset / 8] &= TopBits(m_WriteOffset % 8);
    std::fill(storage + BitsToBytes(m_WriteOffset), storage + BitsToBytes(m_WriteOffset + count), 0);
    m_WriteOffset += count;
}

void BitStream::WriteBit(bool bit) {
    const uint8_t byte = bit;
    WriteBits(&byte, 1);
}

// Each source byte is first shifted so that its bits start at the top, then split over two stored
// bytes if the stream is not on a byte boundary. Right-aligned, the 12 bits of AB 0C are stored as
// AB C0; left-aligned, the source would have to be AB C0. Unused low bits of the last stored byte
// become zero.
void BitStream::WriteBits(const uint8_t* source, size_t count, bool rightAligned) {
    if (count == 0) return;
    uint8_t* at = GrowToFit(count) + m_WriteOffset / 8;
    const size_t used = m_WriteOffset % 8;
    m_WriteOffset += count;

    if (used == 0) {
        at = std::copy_n(source, count / 8, at);
        source += count / 8;
        count %= 8;
    }
    while (count > 0) {
        const size_t taken = std::min<size_t>(count, 8);
        // The shift matters for a partial last byte alone; a full byte is shifted by 0.
        const uint8_t bits = (rightAligned ? *source << (8 - taken) : *source) & TopBits(taken);
        *at = used == 0 ? bits : (*at & TopBits(used)) | bits >> used;
        // With 3 bits used and 8 taken, the top 5 finish this byte and the low 3 start the next.
        if (used + taken > 8) *++at = static_cast<uint8_t>(bits << (8 - used));
        ++source;
        count -= taken;
    }
}

void BitStream::WriteAlignedBytes(ByteSpan source) {
    AlignWrite();
    WriteBytes(source);
}

void BitStream::WriteFromStream(BitStream& other, size_t count) {
    std::array<uint8_t, 64> chunk;
    for (size_t left = std::min(count, other.GetUnreadBits()); left > 0;) {
        const size_t taken = std::min(left, chunk.size() * 8);
        // Both calls use right alignment, so a partial last byte is unpacked just as it was
        // packed. Chunks before the last are whole bytes.
        other.ReadBits(chunk.data(), taken);
        WriteBits(chunk.data(), taken);
        left -= taken;
    }
}

void BitStream::PadToByteLength(size_t bytes) {
    if (BitsToBytes(m_WriteOffset) < bytes) WriteZeros(bytes * 8 - m_WriteOffset);
}

bool BitStream::ReadBit() {
    if (m_ReadOffset >= m_WriteOffset) return false;
    const size_t at = m_ReadOffset++;
    return m_Data[at / 8] & (0x80 >> at % 8);
}

bool BitStream::ReadSingleBit(bool& bit) {
    if (GetUnreadBits() == 0) return false;
    bit = ReadBit();
    return true;
}

bool BitStream::ReadBits(uint8_t* destination, size_t count, bool rightAligned) {
    // Checked before the offset moves, so a failed read consumes nothing.
    if (count == 0 || count > GetUnreadBits()) return false;
    const uint8_t* at = m_Data + m_ReadOffset / 8;
    const size_t skipped = m_ReadOffset % 8;
    m_ReadOffset += count;

    for (; count > 0; ++at) {
        const size_t taken = std::min<size_t>(count, 8);
        // Two neighbouring bytes side by side. The second is loaded just when the bits reach into
        // it, so that reading the last bits does not run past the buffer.
        const unsigned window = at[0] << 8 | (skipped + taken > 8 ? at[1] : 0);
        // With 6 bits skipped and 4 taken, shifting by 2 brings the wanted bits to the top of the
        // low byte, and the mask drops those behind them.
        const uint8_t bits = window >> (8 - skipped) & TopBits(taken);
        *destination++ = rightAligned ? bits >> (8 - taken) : bits;
        count -= taken;
    }
    return true;
}

bool BitStream::ReadAlignedBytes(std::span<uint8_t> destination) {
    AlignRead();
    return !destination.empty() && ReadBytes(destination);
}

bool BitStream::ViewAlignedBytes(size_t count, ByteSpan& view) {
    // This may carry the read offset past the write offset, from 10 to 16 in a stream of 13 bits.
    // GetUnreadBits then answers 0.
    AlignRead();
    if (count > GetUnreadBits() / 8) return false;
    view = {m_Data + m_ReadOffset / 8, count};
    m_ReadOffset += count * 8;
    return true;
}

void BitStream::WriteUInt24(Uint24 value) {
    const uint32_t word = value.Value();
    // On a little-endian host the first three bytes in memory are the low ones, so 0x010203 goes
    // out as 03 02 01.
    WriteAlignedBytes(BytesOf(word).first(3));
}

bool BitStream::ReadUInt24(Uint24& value) {
    ByteSpan bytes;
    if (!ViewAlignedBytes(3, bytes)) return false;
    value = bytes[0] | bytes[1] << 8 | bytes[2] << 16;
    return true;
}

// A 1 bit stands for each left-out byte. The first byte that must be kept gets a 0 bit and is sent
// with all those before it. Unsigned 05 00 00 00 becomes three 1 bits, a fourth for the empty high
// half, and the 4 bits of the 5: 8 bits in all.
void BitStream::WriteCompressedBytes(ByteSpan source, bool isUnsigned) {
    if (source.empty()) return;
    const uint8_t sign = SignByte(isUnsigned);
    for (size_t count = source.size(); count > 1; --count) {
        const bool isLeftOut = source[count - 1] == sign;
        WriteBit(isLeftOut);
        if (!isLeftOut) return WriteBytes(source.first(count));
    }
    // When just the first byte remains, its high half can be left out if it equals that of the
    // sign byte.
    const bool fitsInHalf = source[0] >> 4 == sign >> 4;
    WriteBit(fitsInHalf);
    WriteBits(source.data(), fitsInHalf ? 4 : 8);
}

bool BitStream::ReadCompressedBytes(std::span<uint8_t> destination, bool isUnsigned) {
    if (destination.empty()) return false;
    const uint8_t sign = SignByte(isUnsigned);
    for (size_t count = destination.size(); count > 1; --count) {
        bool isLeftOut;
        if (!ReadSingleBit(isLeftOut)) return false;
        if (!isLeftOut) return ReadBytes(destination.first(count));
        // Filled in as the flags arrive, so a read that fails later has already changed the
        // destination.
        destination[count - 1] = sign;
    }
    bool fitsInHalf;
    if (!ReadSingleBit(fitsInHalf) || !ReadBits(destination.data(), fitsInHalf ? 4 : 8)) return false;
    // Puts back the high half that was left out: ones for signed values, nothing for unsigned.
    if (fitsInHalf) destination[0] |= sign & TopBits(4);
    return true;
}

void BitStream::WriteCompressedUInt32(uint32_t value) {
    WriteCompressedBytes(ReverseBytes(std::bit_cast<BytesFor<uint32_t>>(value)));
}

bool BitStream::ReadCompressedUInt32(uint32_t& value) {
    // Read into a local array, so that a failure part of the way leaves `value` as it was.
    BytesFor<uint32_t> bytes;
    if (!ReadCompressedBytes(bytes)) return false;
    value = std::bit_cast<uint32_t>(ReverseBytes(bytes));
    return true;
}

// The ip is inverted, since some routers rewrite whatever in a datagram looks like an address of theirs.
void BitStream::WriteSystemAddress(const SystemAddress& address) {
    // The ip goes in the order in which it lies in memory, while the port goes most significant
    // byte first.
    WriteBytes(BytesOf(~address.ip));
    WriteUInt16(address.port);
}

bool BitStream::ReadSystemAddress(SystemAddress& address) {
    BytesFor<uint32_t> inverted;
    // Room for both fields, 48 bits, is checked first, so a short stream cannot change the ip
    // without the port.
    if (GetUnreadBits() < (sizeof address.ip + sizeof address.port) * 8 || !ReadBytes(inverted)) return false;
    address.ip = ~std::bit_cast<uint32_t>(inverted);
    return ReadUInt16(address.port);
}

// A bit before the GUID and another before the address tell whether each follows. The local id is
// always sent.
void BitStream::WriteNetworkID(const NetworkID& id) {
    WriteBit(id.guid.IsAssigned());
    if (id.guid.IsAssigned()) WriteGUID(id.guid);
    WriteBit(id.address.IsAssigned());
    if (id.address.IsAssigned()) WriteSystemAddress(id.address);
    WriteUInt16(id.localId);
}

bool BitStream::ReadNetworkID(NetworkID& id) {
    // Collected apart and assigned at the end, so a failure leaves `id` alone. Parts that were not
    // sent keep the defaults of a new NetworkID.
    NetworkID read;
    bool hasGuid, hasAddress;
    if (!ReadSingleBit(hasGuid) || (hasGuid && !ReadGUID(read.guid))) return false;
    if (!ReadSingleBit(hasAddress) || (hasAddress && !ReadSystemAddress(read.address))) return false;
    if (!ReadUInt16(read.localId)) return false;
    id = read;
    return true;
}

}  // namespace vexil::net
