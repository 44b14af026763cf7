/*
 * Packs integers, floats and quaternions into byte arrays without gaps between items, lowest bits
 * first, and unpacks them again. BitWriter sizes the array before the first item, and BitReader
 * must ask for the same widths in the same order. Neither tests for the array's end, so data that
 * came in through Transfer has to pass IsValid before it is unpacked. Integers come back exactly,
 * floats and quaternions only approximately.
 */
#include "engine/transfer/PackedBitVector.h"

#include <algorithm>
#include <bit>

#include "engine/transfer/Transfer.h"

namespace vexil {
namespace {

constexpr int kMaxWidth = 32;
/// Items of width 0 take no data, so nothing else bounds what a corrupted count could make us allocate. A mesh has at
/// most four for each of its 65,000 vertices.
constexpr uint32_t kMaxItemsWithoutData = 1 << 18;

constexpr int kQuaternionWidth = 32;
constexpr int kQuaternionFlagsWidth = 3;
constexpr uint32_t kLargestIndexMask = 3;
constexpr uint32_t kLargestIsNegative = 4;

// The 64-bit shift lets a width of 32 work; a width of 10 gives 1023.
constexpr uint32_t GetLargestItem(int width) {
    return static_cast<uint32_t>((uint64_t{1} << width) - 1);
}

constexpr size_t GetByteCount(size_t items, int width) {
    return (items * width + 7) / 8;
}

bool HoldsItems(const std::vector<uint8_t>& data, uint32_t items, int width) {
    if (width == 0) return items <= kMaxItemsWithoutData;
    return width <= kMaxWidth && GetByteCount(items, width) <= data.size();
}

class BitWriter {
public:
    BitWriter(std::vector<uint8_t>& data, size_t items, int width) : m_Data(data) {
        data.assign(GetByteCount(items, width), 0);
    }

    // The item must fit in `width` bits, or its upper bits spill into the next item. Bytes are
    // combined with OR, which relies on the array starting as zeros. Writing 5 with width 3 at bit
    // 6 shifts it to 0x140: the first byte takes 0x40 and the next 0x01.
    void Write(uint32_t item, int width) {
        size_t byte = m_Position / 8;
        for (uint64_t bits = uint64_t{item} << m_Position % 8; bits != 0; bits >>= 8) m_Data[byte++] |= bits & 0xFF;
        m_Position += width;
    }

    /// Stores which of the 2^width steps from 0 to 1 `fraction` has reached.
    void WriteFraction(float fraction, int width) {
        const uint32_t largest = GetLargestItem(width);
        // Above 24 bits `largest` rounds up as a float.
        Write(std::min(SaturatingCast<uint32_t>(Clamp01(fraction) * static_cast<float>(largest)), largest), width);
    }

private:
    std::vector<uint8_t>& m_Data;
    size_t m_Position = 0;  ///< In bits.
};

class BitReader {
public:
    explicit BitReader(const std::vector<uint8_t>& data) : m_Next(data.data()) {}

    uint32_t Read(int width) {
        // Bytes are fetched only when the held bits run short, so reading stops at the last byte
        // an item needs. Up to 7 bits may be left over before a 32-bit item, hence the 64-bit
        // store. Width 0 fetches nothing and gives 0.
        for (; m_HeldCount < width; m_HeldCount += 8) m_Held |= uint64_t{*m_Next++} << m_HeldCount;
        const uint32_t item = m_Held & GetLargestItem(width);
        m_Held >>= width;
        m_HeldCount -= width;
        return item;
    }

private:
    const uint8_t* m_Next;
    uint64_t m_Held = 0;
    int m_HeldCount = 0;
};

int FindLargestComponent(const Quaternionf& q) {
    int largest = 0;
    for (int i = 1; i < 4; ++i) {
        if (std::abs(q[i]) > std::abs(q[largest])) largest = i;
    }
    return largest;
}

// One component gets 9 bits so that an item fills 32: 3 for the flags, then 9 + 10 + 10. With
// component 3 the largest, component 0 is the narrow one.
constexpr int GetComponentWidth(int component, int largest) {
    return component == (largest + 1) % 4 ? 9 : 10;
}

Quaternionf ReadQuaternion(BitReader& reader) {
    const uint32_t flags = reader.Read(kQuaternionFlagsWidth);
    const int largest = flags & kLargestIndexMask;

    Quaternionf q;
    float sumOfSquares = 0;
    for (int i = 0; i < 4; ++i) {
        if (i == largest) continue;
        const int width = GetComponentWidth(i, largest);
        // Maps the steps back to -1 to 1: for 10 bits, 0 gives -1 and 1023 gives 1.
        q[i] = static_cast<float>(reader.Read(width) / (GetLargestItem(width) * 0.5) - 1);
        sumOfSquares += Sqr(q[i]);
    }
    // The omitted component follows from unit length. Rounding can push the sum just above 1, and
    // the maximum keeps the root real.
    const float magnitude = std::sqrt(std::max(1 - sumOfSquares, 0.0f));
    q[largest] = flags & kLargestIsNegative ? -magnitude : magnitude;
    return q;
}

}  // namespace

void PackedIntVector::PackInts(std::span<const uint32_t> values) {
    m_NumItems = static_cast<uint32_t>(values.size());
    // The greatest value sets the width for all: 5 needs 3 bits. If all are zero the width is 0,
    // and only the count is kept.
    m_BitSize = values.empty() ? 0 : std::bit_width(std::ranges::max(values));
    BitWriter writer(m_Data, m_NumItems, m_BitSize);
    for (const uint32_t value : values) writer.Write(value, m_BitSize);
}

std::vector<uint32_t> PackedIntVector::UnpackInts() const {
    std::vector<uint32_t> values(m_NumItems);
    BitReader reader(m_Data);
    for (uint32_t& value : values) value = reader.Read(m_BitSize);
    return values;
}

bool PackedIntVector::IsValid() const {
    return HoldsItems(m_Data, m_NumItems, m_BitSize);
}

template <class TransferFunction>
void PackedIntVector::Transfer(TransferFunction& transfer) {
    transfer.Transfer(m_NumItems, "m_NumItems");
    transfer.Transfer(m_Data, "m_Data");
    transfer.Transfer(m_BitSize, "m_BitSize");
    transfer.Align();
}
VEXIL_INSTANTIATE_TRANSFER(PackedIntVector);

void PackedFloatVector::PackFloats(std::span<const float> values, int width, Precision precision) {
    m_NumItems = static_cast<uint32_t>(values.size());
    m_Start = values.empty() ? 0 : std::ranges::min(values);
    m_Range = values.empty() ? 0 : std::ranges::max(values) - m_Start;
    // Here `width` means bits per unit, so the range's own bits are added: 8 bits over a range of
    // 10 become 12, as log2(10) rounds up to 4. A range below 1 takes bits away, but one always
    // remains.
    if (precision == Precision::kOfUnit && m_Range > 0) {
        width = std::max(width + SaturatingCast<int16_t>(std::ceil(std::log2(m_Range))), 1);
    }
    m_BitSize = static_cast<uint8_t>(std::min(width, kMaxWidth));

    BitWriter writer(m_Data, m_NumItems, m_BitSize);
    const float scale = m_Range > 0 ? 1 / m_Range : 0;
    for (const float value : values) writer.WriteFraction((value - m_Start) * scale, m_BitSize);
}

std::vector<float> PackedFloatVector::UnpackFloats() const {
    std::vector<float> values(m_NumItems, m_Start);
    // Equal values have a range of 0 and are all m_Start already; going on would divide by zero.
    if (m_BitSize == 0 || m_Range == 0) return values;

    BitReader reader(m_Data);
    const float stepsPerUnit = static_cast<float>(GetLargestItem(m_BitSize)) * (1 / m_Range);
    for (float& value : values) value += static_cast<float>(reader.Read(m_BitSize)) / stepsPerUnit;
    return values;
}

bool PackedFloatVector::IsValid() const {
    return HoldsItems(m_Data, m_NumItems, m_BitSize);
}

template <class TransferFunction>
void PackedFloatVector::Transfer(TransferFunction& transfer) {
    transfer.Transfer(m_NumItems, "m_NumItems");
    transfer.Transfer(m_Range, "m_Range");
    transfer.Transfer(m_Start, "m_Start");
    transfer.Transfer(m_Data, "m_Data");
    transfer.Transfer(m_BitSize, "m_BitSize");
    transfer.Align();
}
VEXIL_INSTANTIATE_TRANSFER(PackedFloatVector);

void PackedQuatVector::Pack(std::span<const Quaternionf> values) {
    m_NumItems = static_cast<uint32_t>(values.size());
    BitWriter writer(m_Data, m_NumItems, kQuaternionWidth);
    for (const Quaternionf& q : values) {
        const int largest = FindLargestComponent(q);
        // The largest component itself is not stored, only its index and sign, so the input must
        // have unit length. Component 2, if negative, gives flags of 6.
        writer.Write(largest | (q[largest] < 0 ? kLargestIsNegative : 0), kQuaternionFlagsWidth);
        for (int i = 0; i < 4; ++i) {
            if (i != largest) writer.WriteFraction((q[i] + 1) * 0.5f, GetComponentWidth(i, largest));
        }
    }
}

std::vector<Quaternionf> PackedQuatVector::Unpack() const {
    std::vector<Quaternionf> values(m_NumItems);
    BitReader reader(m_Data);
    for (Quaternionf& q : values) q = ReadQuaternion(reader);
    return values;
}

bool PackedQuatVector::IsValid() const {
    return HoldsItems(m_Data, m_NumItems, kQuaternionWidth);
}

template <class TransferFunction>
void PackedQuatVector::Transfer(TransferFunction& transfer) {
    transfer.Transfer(m_NumItems, "m_NumItems");
    transfer.Transfer(m_Data, "m_Data");
    transfer.Align();
}
VEXIL_INSTANTIATE_TRANSFER(PackedQuatVector);

}  // namespace vexil
