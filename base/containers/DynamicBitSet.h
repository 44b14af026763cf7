#pragma once

#include <cstddef>
#include <vector>

namespace vexil {

/// A growable set of bits. Indices are not checked.
class DynamicBitSet {
public:
    DynamicBitSet() = default;
    explicit DynamicBitSet(size_t size, bool value = false) : m_Bits(size, value) {}

    size_t size() const { return m_Bits.size(); }
    /// Keeps the old bits; new ones get `value`.
    void resize(size_t size, bool value = false) { m_Bits.resize(size, value); }

    bool test(size_t bit) const { return m_Bits[bit]; }
    void set(size_t bit) { m_Bits[bit] = true; }
    void reset(size_t bit) { m_Bits[bit] = false; }
    void assign(size_t bit, bool value) { m_Bits[bit] = value; }
    /// Clears every bit and keeps the size.
    void reset() { m_Bits.assign(m_Bits.size(), false); }

    bool operator[](size_t bit) const { return m_Bits[bit]; }
    std::vector<bool>::reference operator[](size_t bit) { return m_Bits[bit]; }
    bool operator==(const DynamicBitSet&) const = default;

private:
    std::vector<bool> m_Bits;
};

}  // namespace vexil
