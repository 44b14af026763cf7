#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "base/math/Quaternion.h"

// Arrays stored with as few bits for each item as will do. Items lie back to back from the lowest bit of the first
// byte upward. What was read from a file must pass `IsValid` before it is unpacked.

namespace vexil {

/// Unsigned integers, each as wide as the largest needs.
struct PackedIntVector {
    uint32_t m_NumItems = 0;
    std::vector<uint8_t> m_Data;
    uint8_t m_BitSize = 0;

    void PackInts(std::span<const uint32_t> values);
    std::vector<uint32_t> UnpackInts() const;
    /// Whether the data holds as many items as the record claims.
    bool IsValid() const;

    static const char* GetTypeString() { return "PackedBitVector"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);
};

/// Floats, as equal steps between the smallest and the largest.
struct PackedFloatVector {
    /// What a width in bits is measured against.
    enum class Precision {
        kOfRange,  ///< The whole range is divided into 2^width steps.
        kOfUnit,   ///< Each unit is; a larger range gets more bits, a smaller one fewer.
    };

    uint32_t m_NumItems = 0;
    float m_Range = 0;
    float m_Start = 0;
    std::vector<uint8_t> m_Data;
    uint8_t m_BitSize = 0;

    void PackFloats(std::span<const float> values, int width, Precision precision = Precision::kOfRange);
    std::vector<float> UnpackFloats() const;
    bool IsValid() const;

    static const char* GetTypeString() { return "PackedBitVector"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);
};

/// Unit quaternions in 32 bits each: the three smaller components, and the place and sign of the largest.
struct PackedQuatVector {
    uint32_t m_NumItems = 0;
    std::vector<uint8_t> m_Data;

    void Pack(std::span<const Quaternionf> values);
    std::vector<Quaternionf> Unpack() const;
    bool IsValid() const;

    static const char* GetTypeString() { return "PackedBitVector"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);
};

}  // namespace vexil
