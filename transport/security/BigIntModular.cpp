#include <bit>
#include <utility>

#include "transport/security/BigInt.h"
#include "transport/system/Random.h"

namespace vexil::net {

/// Products modulo an odd number without division. With R the power of two just past the modulus' words, x is kept as
/// x * R, and a product is divided by R after adding the multiple of the modulus that clears its low words.
class BigInt::Montgomery {
public:
    explicit Montgomery(const BigInt& modulus)
        : m_Modulus(modulus), m_Length(modulus.m_Words.size()), m_Constant(-InverseOfWord(modulus.m_Words[0])) {}

    BigInt Enter(const BigInt& value) const { return (value << m_Length * kWordBits) % m_Modulus; }
    BigInt Multiply(const BigInt& a, const BigInt& b) const { return Reduce(a * b); }

    BigInt Reduce(BigInt value) const {
        Vector<Word>& words = value.m_Words;
        words.resize(2 * m_Length + 1);
        for (size_t i = 0; i < m_Length; ++i) {
            MultiplyAdd(std::span(words).subspan(i), m_Modulus.m_Words, words[i] * m_Constant);
        }
        const BigInt reduced(value.GetWords().subspan(m_Length));
        return reduced >= m_Modulus ? reduced - m_Modulus : reduced;
    }

private:
    /// An odd number is its own inverse to 3 bits, and each of Newton's steps doubles them.
    static Word InverseOfWord(Word odd) {
        Word inverse = odd;
        for (size_t goodBits = 3; goodBits < kWordBits; goodBits *= 2) inverse *= 2 - odd * inverse;
        return inverse;
    }

    const BigInt& m_Modulus;
    const size_t m_Length;
    const Word m_Constant;
};

namespace {

constexpr int kPrimeTestRounds = 40;

/// How many bits of an exponent one product covers. A table of powers pays only for long exponents.
size_t WindowWidth(const BigInt& exponent) {
    const size_t width = std::bit_width(exponent.GetWords().size());
    return width < 4 ? 1 : width;
}

/// Whether `witness` proves composite the number for which number - 1 = oddPart * 2^twos.
bool ProvesComposite(const BigInt& witness, const BigInt& number, const BigInt& oddPart, size_t twos) {
    const BigInt minusOne = number - 1;
    BigInt x = BigInt::ModularPower(witness, oddPart, number);
    if (x == 1) return false;
    for (size_t i = 1; i < twos && x != minusOne; ++i) x = x * x % number;
    return x != minusOne;
}

}  // namespace

BigInt BigInt::ModularPower(const BigInt& base, const BigInt& exponent, const BigInt& modulus) {
    const Montgomery ring(modulus);
    const size_t width = WindowWidth(exponent);

    Vector<BigInt> oddPowers{ring.Enter(base)};
    const BigInt square = ring.Multiply(oddPowers[0], oddPowers[0]);
    while (oddPowers.size() < size_t{1} << (width - 1)) oddPowers.push_back(ring.Multiply(oddPowers.back(), square));

    // From the top down, take a single 0 bit, or else the widest window that ends in a 1.
    BigInt power = ring.Enter(1);
    for (size_t top = exponent.BitLength(); top > 0;) {
        size_t bottom = top - std::min(top, width);
        while (bottom < top - 1 && !(exponent.Bit(top - 1) && exponent.Bit(bottom))) ++bottom;

        size_t window = 0;
        while (top > bottom) {
            window = window * 2 + exponent.Bit(--top);
            power = ring.Multiply(power, power);
        }
        if (window != 0) power = ring.Multiply(power, oddPowers[window / 2]);
    }
    return ring.Reduce(power);
}

BigInt BigInt::GreatestCommonDivisor(BigInt a, BigInt b) {
    while (b != 0) a = std::exchange(b, a % b);
    return a;
}

std::optional<BigInt> BigInt::ModularInverse(const BigInt& value, const BigInt& modulus) {
    if (modulus == 0) return std::nullopt;

    // Euclid's algorithm, keeping rest = factor * value modulo the modulus.
    BigInt rest = modulus, nextRest = value % modulus;
    BigInt factor = 0, nextFactor = 1;
    while (nextRest != 0) {
        auto [quotient, remainder] = Divide(rest, nextRest);
        rest = std::exchange(nextRest, std::move(remainder));
        factor = std::exchange(nextFactor, (factor + modulus - quotient * nextFactor % modulus) % modulus);
    }
    return rest == 1 ? std::optional(factor) : std::nullopt;
}

BigInt BigInt::Random(size_t wordCount) {
    BigInt number = Zeros(wordCount);
    FillSecureRandom(std::as_writable_bytes(std::span(number.m_Words)));
    return number;
}

bool BigInt::IsProbablePrime(const BigInt& number, int rounds) {
    if (number < 2) return false;
    // Most candidates fall to a small factor, at a fraction of the cost of one round.
    for (const Word prime : {2, 3, 5, 7, 11, 13, 17, 19, 23, 29, 31, 37, 41, 43, 47}) {
        if (number % prime == 0) return number == prime;
    }

    size_t twos = 1;
    while (!number.Bit(twos)) ++twos;
    const BigInt oddPart = number >> twos;
    for (int round = 0; round < rounds; ++round) {
        const BigInt witness = Random(number.m_Words.size() + 1).Trimmed() % (number - 3) + 2;
        if (ProvesComposite(witness, number, oddPart, twos)) return false;
    }
    return true;
}

BigInt BigInt::RandomPrime(size_t wordCount) {
    while (true) {
        BigInt candidate = Random(wordCount);
        candidate.m_Words.front() |= 1;
        candidate.m_Words.back() |= Word{1} << (kWordBits - 1);
        if (IsProbablePrime(candidate, kPrimeTestRounds)) return candidate;
    }
}

}  // namespace vexil::net
