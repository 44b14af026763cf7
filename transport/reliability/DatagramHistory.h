#pragma once

#include <algorithm>

#include "transport/reliability/DS_RangeList.h"

namespace vexil::net {

/// Which reliable messages each of the latest datagrams carried. ACKs and NAKs name datagrams, never messages.
class DatagramHistory {
public:
    static constexpr size_t kCapacity = 513;
    using MessageNumbers = Vector<Uint24>;

    /// Starts the record of the next datagram, in the place of the oldest once the history is full.
    MessageNumbers& Add(Uint24 datagramNumber) {
        if (m_Entries.empty()) m_OldestNumber = datagramNumber;
        if (m_Entries.size() < kCapacity) return m_Entries.emplace_back();

        MessageNumbers& reused = m_Entries[m_OldestEntry];
        reused.clear();
        m_OldestEntry = (m_OldestEntry + 1) % kCapacity;
        m_OldestNumber++;
        return reused;
    }

    /// Calls `visit(datagramNumber, messageNumbers)` for the remembered datagrams in a range. The range comes off the
    /// wire and may span millions of numbers; only those in the history cost anything.
    template <class Visitor>
    void ForEachIn(DS_RangeList::Range range, Visitor visit) {
        const uint32_t oldest = m_OldestNumber.Value();
        const uint32_t end = oldest + static_cast<uint32_t>(m_Entries.size());
        // The history may run across the wrap, so the range is tried as it stands and one turn later.
        for (const uint32_t turn : {0u, Uint24::kMax + 1}) {
            for (uint32_t n = std::max(range.minIndex + turn, oldest); n < end && n <= range.maxIndex + turn; ++n) {
                visit(Uint24(n), m_Entries[(m_OldestEntry + n - oldest) % kCapacity]);
            }
        }
    }

private:
    Vector<MessageNumbers> m_Entries;
    size_t m_OldestEntry = 0;
    Uint24 m_OldestNumber;
};

}  // namespace vexil::net
