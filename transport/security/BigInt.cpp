/*
 * Arithmetic on numbers held as 32-bit words. Sums, differences, products and left shifts come
 * down to two row operations, MultiplyAdd and MultiplySubtract, which work in place on a buffer
 * the caller has sized. Such a buffer may have zero words at the top while it is filled, so it
 * goes through Trimmed before it is returned: comparison and BitLength rely on a top word that is
 * not zero. Long division uses the same two rows to subtract a guessed multiple and to put back
 * what was too much.
 */
#include "transport/security/BigInt.h"

#include <algorithm>
#include <bit>

namespace vexil::net {
namespace {

/// From this many words on, three products of half the size beat the schoolbook's four.
constexpr size_t kKaratsubaWords = 30;

}  // namespace

BigInt::BigInt(Words words) {
    while (!words.empty() && words.back() == 0) words = words.first(words.size() - 1);
    m_Words.assign(words.begin(), words.end());
}

// The result has leading zeros, so a caller must fill and trim it before it is compared or
// measured.
BigInt BigInt::Zeros(size_t wordCount) {
    BigInt zeros;
    zeros.m_Words.resize(wordCount);
    return zeros;
}

BigInt BigInt::Trimmed() && {
    while (!m_Words.empty() && m_Words.back() == 0) m_Words.pop_back();
    return std::move(*this);
}

void BigInt::CopyTo(std::span<Word> words) const {
    for (size_t i = 0; i < words.size(); ++i) words[i] = WordAt(i);
}

size_t BigInt::BitLength() const {
    // The words {0, 1} give 2 * 32 - 31 = 33 bits.
    return m_Words.empty() ? 0 : m_Words.size() * kWordBits - std::countl_zero(m_Words.back());
}

std::strong_ordering BigInt::operator<=>(const BigInt& other) const {
    // Without leading zeros the longer number is the greater, so words are compared only at equal
    // length, from the top down.
    if (m_Words.size() != other.m_Words.size()) return m_Words.size() <=> other.m_Words.size();
    return std::lexicographical_compare_three_way(m_Words.rbegin(), m_Words.rend(), other.m_Words.rbegin(),
                                                  other.m_Words.rend());
}

BigInt::Word BigInt::MultiplyAdd(std::span<Word> sum, Words words, Word factor) {
    uint64_t carry = 0;
    for (size_t i = 0; i < sum.size() && (i < words.size() || carry != 0); ++i) {
        // This cannot overflow: a full product, a full word and a full carry add up to (2^32 -
        // 1)^2 + 2 * (2^32 - 1) = 2^64 - 1.
        carry += sum[i] + (i < words.size() ? uint64_t{words[i]} * factor : 0);
        sum[i] = static_cast<Word>(carry);
        carry >>= kWordBits;
    }
    return static_cast<Word>(carry);
}

bool BigInt::MultiplySubtract(std::span<Word> difference, Words words, Word factor) {
    uint64_t borrow = 0;
    for (size_t i = 0; i < difference.size(); ++i) {
        if (i < words.size()) borrow += uint64_t{words[i]} * factor;
        const auto taken = static_cast<Word>(borrow);
        // What is owed to the next word is the high half of the product, plus one if this word was
        // too small and wrapped round.
        borrow = (borrow >> kWordBits) + (taken > difference[i]);
        difference[i] -= taken;
    }
    return borrow != 0;
}

BigInt BigInt::operator+(const BigInt& other) const {
    // The extra word takes the last carry, so the one MultiplyAdd returns is 0 and can be ignored.
    BigInt sum = Zeros(std::max(m_Words.size(), other.m_Words.size()) + 1);
    CopyTo(sum.m_Words);
    MultiplyAdd(sum.m_Words, other.m_Words, 1);
    return std::move(sum).Trimmed();
}

BigInt BigInt::operator-(const BigInt& other) const {
    BigInt difference = *this;
    MultiplySubtract(difference.m_Words, other.m_Words, 1);
    return std::move(difference).Trimmed();
}

BigInt BigInt::operator*(const BigInt& other) const {
    if (std::min(m_Words.size(), other.m_Words.size()) >= kKaratsubaWords) return MultiplyByHalves(*this, other);
    return MultiplyLow(*this, other, m_Words.size() + other.m_Words.size());
}

BigInt BigInt::MultiplyLow(const BigInt& a, const BigInt& b, size_t wordCount) {
    BigInt product = Zeros(wordCount);
    for (size_t i = 0; i < std::min(a.m_Words.size(), wordCount); ++i) {
        // Row i starts at word i. The span ends with the product, so whatever lies above
        // `wordCount` is dropped, which is right for the low words.
        MultiplyAdd(std::span(product.m_Words).subspan(i), b.m_Words, a.m_Words[i]);
    }
    return std::move(product).Trimmed();
}

BigInt BigInt::MultiplyByHalves(const BigInt& a, const BigInt& b) {
    // Both numbers must be split at the same word, so the shorter one decides. The high parts may
    // differ in length.
    const size_t half = std::min(a.m_Words.size(), b.m_Words.size()) / 2;
    const BigInt aLow(a.GetWords().first(half)), aHigh(a.GetWords().subspan(half));
    const BigInt bLow(b.GetWords().first(half)), bHigh(b.GetWords().subspan(half));

    const BigInt low = aLow * bLow;
    const BigInt high = aHigh * bHigh;
    // The two cross products come from one multiplication. In decimal digits, 12 * 34 has low 8,
    // high 3 and middle 3 * 7 - 8 - 3 = 10, giving 300 + 100 + 8 = 408.
    const BigInt middle = (aLow + aHigh) * (bLow + bHigh) - low - high;
    return (high << 2 * half * kWordBits) + (middle << half * kWordBits) + low;
}

BigInt BigInt::operator<<(size_t bits) const {
    const size_t wholeWords = bits / kWordBits;
    BigInt shifted = Zeros(m_Words.size() + wholeWords + 1);
    // The shift within a word is a multiplication by a power of two: 40 bits are one whole word
    // and a factor of 2^8 = 256.
    MultiplyAdd(std::span(shifted.m_Words).subspan(wholeWords), m_Words, Word{1} << bits % kWordBits);
    return std::move(shifted).Trimmed();
}

BigInt BigInt::operator>>(size_t bits) const {
    BigInt shifted = Zeros(m_Words.size());
    for (size_t i = 0, from = bits / kWordBits; from < m_Words.size(); ++i, ++from) {
        // Each result word takes its upper bits from the next word up, which reads as 0 past the
        // end.
        const uint64_t pair = uint64_t{WordAt(from + 1)} << kWordBits | m_Words[from];
        shifted.m_Words[i] = static_cast<Word>(pair >> bits % kWordBits);
    }
    return std::move(shifted).Trimmed();
}

BigInt BigInt::operator%(const BigInt& divisor) const {
    return Divide(*this, divisor).remainder;
}

BigInt::Division BigInt::DivideByWord(const BigInt& dividend, Word divisor) {
    BigInt quotient = dividend;
    uint64_t rest = 0;
    for (size_t i = quotient.m_Words.size(); i-- > 0;) {
        // `rest` is below the divisor here, so it fits in the upper half and the quotient of this
        // step fits in one word.
        rest = rest << kWordBits | quotient.m_Words[i];
        quotient.m_Words[i] = static_cast<Word>(rest / divisor);
        rest %= divisor;
    }
    return {std::move(quotient).Trimmed(), static_cast<Word>(rest)};
}

BigInt::Division BigInt::Divide(const BigInt& dividend, const BigInt& divisor) {
    if (dividend < divisor) return {0, dividend};
    const size_t length = divisor.m_Words.size();
    if (length == 1) return DivideByWord(dividend, divisor.m_Words[0]);

    // With the divisor's top bit set, a guess from the top two words is at most 2 too large.
    const size_t shift = std::countl_zero(divisor.m_Words.back());
    const BigInt scaled = divisor << shift;
    BigInt rest = dividend << shift;
    // The window for the highest quotient word needs a word above the dividend's own, even if
    // scaling did not carry into it.
    rest.m_Words.resize(dividend.m_Words.size() + 1);

    BigInt quotient = Zeros(rest.m_Words.size() - length);
    for (size_t i = quotient.m_Words.size(); i-- > 0;) {
        const std::span window = std::span(rest.m_Words).subspan(i, length + 1);
        const uint64_t top = uint64_t{window[length]} << kWordBits | window[length - 1];
        auto guess = static_cast<Word>(std::min<uint64_t>(top / scaled.m_Words.back(), ~Word{0}));
        // A borrow means the guess was too large. Adding the divisor back carries out of the
        // window once the value is no longer negative. In decimal, 400 / 59 guesses 40 / 5 = 8;
        // 400 - 472 wraps to 928, then 987, then 46 with a carry, leaving the guess at 6.
        for (bool isNegative = MultiplySubtract(window, scaled.m_Words, guess); isNegative; --guess) {
            isNegative = MultiplyAdd(window, scaled.m_Words, 1) == 0;
        }
        quotient.m_Words[i] = guess;
    }
    // Scaling both numbers left the quotient as it was, but the remainder has to be scaled back.
    return {std::move(quotient).Trimmed(), rest >> shift};
}

}  // namespace vexil::net
