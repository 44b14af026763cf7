#pragma once

#include <cstring>
#include <initializer_list>
#include <utility>

#include "transport/system/BlockPool.h"
#include "transport/wire/Bytes.h"

namespace vexil::net {

/// The bits of one message in a block of their own. It moves from the sender's call to the wire, and from the wire to
/// the application, without another copy. It comes out empty when the memory has run out.
class Payload {
public:
    using Caller = std::source_location;

    Payload() = default;
    /// Room for that many bits, not cleared.
    explicit Payload(size_t bits, Caller where = Caller::current())
        : m_Data(bits ? static_cast<uint8_t*>(TryAllocateBlock(BitsToBytes(bits), where)) : nullptr),
          m_Bits(m_Data ? bits : 0) {}
    explicit Payload(BitSpan source, Caller where = Caller::current()) : Payload(source.data ? source.bits : 0, where) {
        if (m_Data) std::memcpy(m_Data, source.data, size());
    }
    Payload(Payload&& other) noexcept
        : m_Data(std::exchange(other.m_Data, nullptr)), m_Bits(std::exchange(other.m_Bits, 0)) {}
    Payload& operator=(Payload other) noexcept {
        std::swap(m_Data, other.m_Data);
        std::swap(m_Bits, other.m_Bits);
        return *this;
    }
    ~Payload() {
        if (m_Data) FreeBlock(m_Data, size());
    }

    /// The blocks, one after another.
    static Payload Join(std::span<const ByteSpan> blocks, Caller where = Caller::current());
    static Payload Join(std::initializer_list<ByteSpan> blocks, Caller where = Caller::current()) {
        return Join(std::span(blocks.begin(), blocks.size()), where);
    }

    BitSpan Bits() const { return {m_Data, m_Bits}; }

    // As a range of bytes.
    bool empty() const { return m_Bits == 0; }
    size_t size() const { return BitsToBytes(m_Bits); }
    uint8_t* data() { return m_Data; }
    const uint8_t* data() const { return m_Data; }
    uint8_t* begin() { return m_Data; }
    const uint8_t* begin() const { return m_Data; }
    uint8_t* end() { return m_Data + size(); }
    const uint8_t* end() const { return m_Data + size(); }
    uint8_t& operator[](size_t index) { return m_Data[index]; }
    uint8_t operator[](size_t index) const { return m_Data[index]; }

private:
    uint8_t* m_Data = nullptr;
    size_t m_Bits = 0;
};

}  // namespace vexil::net
