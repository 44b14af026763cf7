/*
 * Keeps datagram numbers as sorted ranges and moves them to and from the wire. Inserting and
 * reading both go through one merge, which keeps the ranges ascending, disjoint and at least one
 * number apart. The binary searches in that merge rely on this order, and so does writing from the
 * front.
 */
#include "transport/reliability/DS_RangeList.h"

namespace vexil::net {
namespace {

constexpr size_t kCountBits = 16;
constexpr size_t kSingleBits = 40;
constexpr size_t kRangeBits = 72;
/// The room that must be left before another range is begun.
constexpr size_t kReservedBits = 81;

}  // namespace

void DS_RangeList::Insert(Uint24 first, uint32_t count) {
    if (count == 0) return;
    const uint32_t last = first.Value() + count - 1;
    Merge({first.Value(), std::min(last, Uint24::kMax)});
    // What passes the highest number goes on from 0 as a range of its own: 4 numbers from kMax - 1
    // become kMax - 1 to kMax, and 0 to 1.
    if (last > Uint24::kMax) Merge({0, Uint24(last).Value()});
}

void DS_RangeList::Merge(Range added) {
    // The + 1 lets ranges that merely touch join too. Adding 4-6 to 1-3 and 7-9 selects both and
    // leaves 1-9.
    const auto first = std::ranges::partition_point(m_Ranges, [&](Range r) { return r.maxIndex + 1 < added.minIndex; });
    const auto end = std::ranges::partition_point(m_Ranges, [&](Range r) { return r.minIndex <= added.maxIndex + 1; });
    if (first == end) {
        m_Ranges.insert(first, added);
    } else {
        *first = {std::min(first->minIndex, added.minIndex), std::max(end[-1].maxIndex, added.maxIndex)};
        m_Ranges.erase(first + 1, end);
    }
}

size_t DS_RangeList::Serialize(BitStream& stream, size_t maxBits, bool removeWritten) {
    size_t count = 0, accounted = 0;
    // With 200 bits and only single numbers, three are taken: the fourth would need 120 + 81. The
    // count goes out first, so it must be settled before anything is written.
    for (; count < m_Ranges.size() && accounted + kReservedBits <= maxBits; ++count) {
        accounted += m_Ranges[count].minIndex == m_Ranges[count].maxIndex ? kSingleBits : kRangeBits;
    }

    stream.AlignWrite();
    stream.WriteUInt16(static_cast<uint16_t>(count));
    for (const auto [minIndex, maxIndex] : GetRanges().first(count)) {
        stream.WriteUInt8(minIndex == maxIndex);
        stream.WriteUInt24(minIndex);
        if (minIndex != maxIndex) stream.WriteUInt24(maxIndex);
    }
    if (removeWritten) m_Ranges.erase(m_Ranges.begin(), m_Ranges.begin() + count);
    return kCountBits + accounted;
}

bool DS_RangeList::Deserialize(BitStream& stream) {
    m_Ranges.clear();
    uint16_t count;
    stream.AlignRead();
    if (!stream.ReadUInt16(count)) return false;

    for (; count > 0; --count) {
        uint8_t isSingle;
        Uint24 minIndex;
        if (!stream.ReadUInt8(isSingle) || !stream.ReadUInt24(minIndex)) return false;
        Uint24 maxIndex = minIndex;
        if ((!isSingle && !stream.ReadUInt24(maxIndex)) || maxIndex.Value() < minIndex.Value()) return false;
        // Each number costs work, so a sender that repeats the same ones hundreds of times must not get them all in.
        Merge({minIndex.Value(), maxIndex.Value()});
    }
    return true;
}

}  // namespace vexil::net
