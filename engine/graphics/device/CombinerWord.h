#pragma once

#include <cstdint>

namespace vexil {

/// An input of a texture combiner: one source, optionally ORed with the two modifiers.
enum CombinerOperand : uint8_t {
    kCombinePrevious = 0,
    kCombineTexture = 1,
    kCombineConstant = 2,
    kCombinePrimary = 3,
    kCombineSourceMask = 3,
    kCombineAlpha = 4,     ///< The source's alpha in place of its colour.
    kCombineOneMinus = 8,  ///< One minus the source.
};

enum class CombinerOperation : uint8_t {
    kReplace = 0,
    kModulate = 1,
    kAdd = 2,
    kAddSigned = 3,
    kSubtract = 4,
    kDot3 = 6,
    kDot3RGBA = 7,  ///< Also replaces alpha, so the stage's alpha combiner has no say.
    // The forms with a middle operand, which shares the operation's byte.
    kLerp = 0x80,
    kMultiplyAdd = 0xA0,
    kMultiplyAddSigned = 0xC0,
    kMultiplySubtract = 0xE0,
};

/// How a texture stage computes its colour or its alpha. From the top byte down: scale, first operand, operation,
/// last operand.
class CombinerWord {
public:
    /// `scale` is 1, 2 or 4; `middle` is for the three-operand forms only.
    constexpr CombinerWord(CombinerOperation operation, uint32_t first, uint32_t last = 0, uint32_t scale = 1,
                           uint32_t middle = 0)
        : m_Bits(scale << 24 | first << 16 | (static_cast<uint32_t>(operation) | middle) << 8 | last) {}

    constexpr CombinerOperation GetOperation() const {
        return static_cast<CombinerOperation>(HasMiddleOperand() ? Byte(1) & ~kMiddleOperandMask : Byte(1));
    }
    constexpr bool HasMiddleOperand() const { return Byte(1) >= static_cast<uint32_t>(CombinerOperation::kLerp); }
    /// Of the forms with a middle operand, OpenGL ES 1.1 has only the interpolation.
    constexpr bool IsSupported() const { return !HasMiddleOperand() || GetOperation() == CombinerOperation::kLerp; }
    constexpr uint32_t GetFirstOperand() const { return Byte(2); }
    constexpr uint32_t GetMiddleOperand() const { return Byte(1) & kMiddleOperandMask; }
    constexpr uint32_t GetLastOperand() const { return Byte(0); }
    constexpr uint32_t GetScale() const { return Byte(3); }
    constexpr uint32_t GetBits() const { return m_Bits; }

    /// The same expression over the alphas of its first and last operands.
    constexpr CombinerWord OfAlphas() const {
        CombinerWord word = *this;
        word.m_Bits |= kCombineAlpha << 16 | kCombineAlpha;
        return word;
    }

    constexpr bool operator==(const CombinerWord&) const = default;

private:
    static constexpr uint32_t kMiddleOperandMask = 0x1F;

    constexpr uint32_t Byte(int index) const { return m_Bits >> (8 * index) & 0xFF; }

    uint32_t m_Bits;
};

}  // namespace vexil
