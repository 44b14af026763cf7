/*
 * Checks big-number arithmetic and the RSA that works on such numbers. Division is tested by
 * undoing random multiplications, the rest by fixed answers that share the two primes and the
 * plain text below. An RSACrypt needs a key, loaded or created, before it can encrypt or decrypt.
 */
#include <gmock/gmock.h>

#include <random>

#include "transport/security/RSACrypt.h"

namespace vexil::net {
namespace {

// Shifts in four bits for each digit, so "1F" becomes 1 * 16 + 15 = 31. A character that is no
// hexadecimal digit makes std::stoi throw.
BigInt FromHex(std::string_view digits) {
    BigInt number;
    for (const char digit : digits) number = (number << 4) + std::stoi(std::string(1, digit), nullptr, 16);
    return number;
}

// The results were worked out with Python's pow.
const BigInt kP = FromHex("EA9E2DE890D90E5A53777FEC1BA0895D61C12C05003E181AA962740FE4BA40D5");
const BigInt kQ = FromHex("EDF6A1997DE3A31C4EB78FC5FBF98BB8F1F70EFB51B3FB3605092DFD6A5DAA45");
// Has 498 bits. It must stay below the modulus, because RSA gives back only the remainder of a
// larger number.
const BigInt kPlain = FromHex(
    "3649BBC783FFD0E21FD0C72DF94D7A508AD4813CF4CEEAEB0BE7DEE90654E"
    "974396FE2AA9379AD8C5DEFA4D40F65D60B8AE75FCEF496163F9B5BAF31C884B");
const BigInt kEncrypted = FromHex(
    "102D5E6BB4E598460201BB463DAC3F8ECD90054E1B8E205975B369331C405486"
    "57474BD6E55C7F6E9C9AA8F1A60A5E14D9A2ED9822D68C6D1F62D254221275B3");
const BigInt kPlainToTheQ = FromHex(
    "57DE85D1C7A2DB1125C4E0C52395B564DFE2503A7134CBFFD9E036A0919AB171"
    "30450ACCF70FDBEE1B3A260944EBC2FB4A1FC715D344A6CA9353D619F935D257");

TEST(BigInt, DivisionUndoesMultiplicationAtAllSizes) {
    std::mt19937 random(1);
    // Words at the extremes are what makes carries ripple and quotient guesses overshoot.
    const auto draw = [&random] {
        // About three draws in four have 1 to 5 words, the others up to 80, so short and long
        // operands meet.
        std::vector<uint32_t> words(1 + random() % (random() % 4 ? 5 : 80));
        for (uint32_t& word : words)
            word = std::array<uint32_t, 5>{0, 1, 0x80000000, ~0u, uint32_t(random())}[random() % 5];
        return BigInt(words);
    };
    for (int i = 0; i < 2000; ++i) {
        // Adding 1 keeps the divisor from being zero.
        const BigInt quotient = draw(), divisor = draw() + 1;
        // Both choices are below the divisor, as a remainder must be, so quotient and remainder
        // have just one right answer. divisor - 1 is the largest possible; a divisor of 1 gives 0
        // either way.
        const BigInt remainder = i % 2 ? divisor - 1 : divisor >> 1;
        const BigInt::Division division = BigInt::Divide(quotient * divisor + remainder, divisor);
        ASSERT_TRUE(division.quotient == quotient && division.remainder == remainder) << i;
    }
}

TEST(BigInt, TheLowHalfOfAProductIsItsRemainder) {
    // Eight words of 32 bits are 256 bits, hence the remainder by 2^256.
    EXPECT_EQ(BigInt::MultiplyLow(kP, kQ, 8), kP * kQ % (BigInt(1) << 256));
    // One word keeps the low 32 bits. The right side wraps in the same way: 0xF31C884B * 3 =
    // 0x2D95598E1, which leaves 0xD95598E1.
    EXPECT_EQ(BigInt::MultiplyLow(kPlain, 3, 1), 0xF31C884Bu * 3);
}

TEST(BigInt, NumberTheory) {
    EXPECT_EQ(BigInt::ModularPower(kPlain, kQ, kP * kQ), kPlainToTheQ);
    // The base may exceed the modulus: 1000 = 142 * 7 + 6.
    EXPECT_EQ(BigInt::ModularPower(1000, 1, 7), 6);
    EXPECT_EQ(BigInt::ModularPower(1000, 0, 7), 1);
    // 3 * 27 = 81 = 2 * 40 + 1. The number below shares the factor kP with its modulus and so has
    // no inverse.
    EXPECT_EQ(BigInt::ModularInverse(3, 40), BigInt(27));
    EXPECT_FALSE(BigInt::ModularInverse(kP * 2, kP * kQ));

    for (const BigInt& prime : {BigInt(2), BigInt(53), BigInt(65537), kP})
        EXPECT_TRUE(BigInt::IsProbablePrime(prime, 40));
    // 151 * 751 * 28351 passes Fermat's test for every base that it shares no factor with.
    for (const BigInt& other : {BigInt(1), BigInt(3215031751), kP * kQ})
        EXPECT_FALSE(BigInt::IsProbablePrime(other, 40));
}

TEST(RSA, MatchesKnownAnswersWithThePrimesInEitherOrder) {
    for (const auto& [a, b] : {std::pair{kP, kQ}, {kQ, kP}}) {
        RSACrypt rsa;
        ASSERT_TRUE(rsa.LoadPrivateKey(a, b));
        EXPECT_EQ(rsa.PublicExponent(), 65537u);
        EXPECT_EQ(rsa.EncryptBlock(kPlain), kEncrypted);
        EXPECT_EQ(rsa.DecryptBlock(kEncrypted), kPlain);
    }
}

TEST(RSA, PassesOverAnExponentThatDividesTheTotient) {
    RSACrypt rsa;
    // This prime is one more than a multiple of 65537, so that exponent has no inverse here. 65538
    // is even, as the totient is, which makes 65539 the next candidate.
    ASSERT_TRUE(rsa.LoadPrivateKey(FromHex("981D2D172A3BD0F6A14A77ABE86FBC9FB6FCC02879BEB54ED023478F3B70CCC9"), kQ));
    EXPECT_EQ(rsa.PublicExponent(), 65539u);
    EXPECT_EQ(rsa.DecryptBlock(*rsa.EncryptBlock(kPlain)), kPlain);
}

TEST(RSA, FreshKeysWorkAndDiffer) {
    RSACrypt first, second;
    first.CreateKeys();
    second.CreateKeys();
    EXPECT_NE(first.GetPublicKey(), second.GetPublicKey());
    // Two 256-bit primes with their top bits set multiply to 511 or 512 bits. That also keeps the
    // 498-bit kPlain below any such modulus.
    EXPECT_GE(BigInt(first.GetPublicKey().modulus).BitLength(), 511u);
    EXPECT_EQ(first.DecryptBlock(*first.EncryptBlock(kPlain)), kPlain);

    // Equal primes and a zero are refused. A refused load also drops the keys created above, so
    // EncryptBlock then has nothing to work with.
    EXPECT_FALSE(first.LoadPrivateKey(kP, kP));
    EXPECT_FALSE(first.LoadPrivateKey(0, kP));
    EXPECT_FALSE(first.EncryptBlock(kPlain));
}

}  // namespace
}  // namespace vexil::net
