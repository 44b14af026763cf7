#pragma once

#include "transport/system/Containers.h"
#include "transport/wire/BitStream.h"

namespace vexil::net {

/// A set of datagram numbers as ascending ranges: the body of an ACK or a NAK. No range crosses the wrap of the
/// numbers.
class DS_RangeList {
public:
    /// Both ends belong to it.
    struct Range {
        uint32_t minIndex;
        uint32_t maxIndex;

        bool operator==(const Range&) const = default;
    };

    void Insert(Uint24 number) { Insert(number, 1); }
    void Insert(Uint24 first, uint32_t count);

    bool IsEmpty() const { return m_Ranges.empty(); }
    std::span<const Range> GetRanges() const { return m_Ranges; }

    /// Writes as many ranges as `maxBits` has room for, at a generous 40 or 72 bits each, and answers the bits so
    /// accounted.
    size_t Serialize(BitStream& stream, size_t maxBits, bool removeWritten);
    /// False for a list that is cut short or has a range the wrong way round.
    bool Deserialize(BitStream& stream);

private:
    void Merge(Range added);

    Vector<Range> m_Ranges;
};

}  // namespace vexil::net
