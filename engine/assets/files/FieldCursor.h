#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>

namespace vexil {

/// Walks unaligned fields of either byte order. Past the end it yields zeros and remembers that it overran.
class FieldCursor {
public:
    FieldCursor(std::span<const uint8_t> bytes, bool isBigEndian) : m_Rest(bytes), m_IsBigEndian(isBigEndian) {}

    template <class T>
    T Read() {
        T value = 0;
        if (m_Rest.size() < sizeof(T)) {
            m_Overran = true;
            return value;
        }
        uint8_t bytes[sizeof(T)];
        std::memcpy(bytes, m_Rest.data(), sizeof(T));
        m_Rest = m_Rest.subspan(sizeof(T));
        if (m_IsBigEndian) std::ranges::reverse(bytes);
        std::memcpy(&value, bytes, sizeof(T));
        return value;
    }

    /// Up to a zero byte or the end of the block.
    std::string ReadText() {
        std::string text(m_Rest.begin(), std::ranges::find(m_Rest, 0));
        m_Rest = m_Rest.subspan(std::min(text.size() + 1, m_Rest.size()));
        return text;
    }

    /// Up to a zero byte, which must be there.
    std::string ReadTerminatedText() {
        m_Overran |= std::ranges::find(m_Rest, 0) == m_Rest.end();
        return ReadText();
    }

    /// A count of records, refused if the rest of the block cannot hold that many.
    size_t ReadCount(size_t minRecordSize) {
        const size_t count = Read<uint32_t>();
        m_Overran |= count > m_Rest.size() / minRecordSize;
        return m_Overran ? 0 : count;
    }

    bool Overran() const { return m_Overran; }

private:
    std::span<const uint8_t> m_Rest;
    bool m_IsBigEndian;
    bool m_Overran = false;
};

}  // namespace vexil
