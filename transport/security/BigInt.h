#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <span>

#include "transport/system/Containers.h"

namespace vexil::net {

/// An unsigned integer of any size. No operation takes constant time.
class BigInt {
public:
    using Word = uint32_t;
    using Words = std::span<const Word>;
    static constexpr size_t kWordBits = 32;

    struct Division;

    BigInt(Word value = 0) : BigInt(Words(&value, 1)) {}
    /// Words come least significant first, here and everywhere.
    explicit BigInt(Words words);

    /// Without leading zeros, so none for 0.
    Words GetWords() const { return m_Words; }
    /// Fills `words`, with zeros at the top; what does not fit is left out.
    void CopyTo(std::span<Word> words) const;

    size_t BitLength() const;
    bool Bit(size_t index) const { return WordAt(index / kWordBits) >> index % kWordBits & 1; }
    bool IsOdd() const { return Bit(0); }

    bool operator==(const BigInt& other) const { return m_Words == other.m_Words; }
    std::strong_ordering operator<=>(const BigInt& other) const;

    BigInt operator+(const BigInt& other) const;
    /// `other` must not be the greater.
    BigInt operator-(const BigInt& other) const;
    BigInt operator*(const BigInt& other) const;
    BigInt operator%(const BigInt& divisor) const;
    BigInt operator<<(size_t bits) const;
    BigInt operator>>(size_t bits) const;
    /// Only the lowest `wordCount` words of the product.
    static BigInt MultiplyLow(const BigInt& a, const BigInt& b, size_t wordCount);
    /// `divisor` must not be 0.
    static Division Divide(const BigInt& dividend, const BigInt& divisor);

    /// `modulus` must be odd.
    static BigInt ModularPower(const BigInt& base, const BigInt& exponent, const BigInt& modulus);
    static BigInt GreatestCommonDivisor(BigInt a, BigInt b);
    /// Nothing when the two share a factor.
    static std::optional<BigInt> ModularInverse(const BigInt& value, const BigInt& modulus);
    /// Miller-Rabin. A composite number passes each round with a chance below a quarter.
    static bool IsProbablePrime(const BigInt& number, int rounds);
    /// A prime of that many words with its top bit set, from the system's random source.
    static BigInt RandomPrime(size_t wordCount);

private:
    class Montgomery;

    static BigInt Zeros(size_t wordCount);
    static BigInt Random(size_t wordCount);
    static BigInt MultiplyByHalves(const BigInt& a, const BigInt& b);
    static Division DivideByWord(const BigInt& dividend, Word divisor);

    Word WordAt(size_t index) const { return index < m_Words.size() ? m_Words[index] : 0; }
    /// Drops leading zeros and hands the number on.
    BigInt Trimmed() &&;

    /// `sum` += `words` * `factor`, with the carry rippling on through `sum`; answers the carry that leaves it.
    static Word MultiplyAdd(std::span<Word> sum, Words words, Word factor);
    /// The same for subtraction; answers whether `difference` went below zero.
    static bool MultiplySubtract(std::span<Word> difference, Words words, Word factor);

    Vector<Word> m_Words;
};

struct BigInt::Division {
    BigInt quotient;
    BigInt remainder;
};

}  // namespace vexil::net
