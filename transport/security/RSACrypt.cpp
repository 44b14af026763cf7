#include "transport/security/RSACrypt.h"

#include <algorithm>

namespace vexil::net {
namespace {

uint32_t ChooseExponent(const BigInt& p, const BigInt& q) {
    const BigInt totient = (p - 1) * (q - 1);
    uint32_t exponent = 65537;
    while (BigInt::GreatestCommonDivisor(totient, exponent) != 1) exponent += 2;
    return exponent;
}

}  // namespace

void RSACrypt::CreateKeys(size_t modulusWords) {
    const size_t primeWords = std::max<size_t>(modulusWords / 2, 1);
    while (!LoadPrivateKey(BigInt::RandomPrime(primeWords), BigInt::RandomPrime(primeWords))) continue;
}

bool RSACrypt::LoadPrivateKey(const BigInt& primeA, const BigInt& primeB) {
    Wipe();
    const auto [q, p] = std::minmax(primeA, primeB);
    if (q < 3 || !p.IsOdd() || !q.IsOdd()) return false;

    const uint32_t exponent = ChooseExponent(p, q);
    const std::optional<BigInt> exponentP = BigInt::ModularInverse(exponent, p - 1);
    const std::optional<BigInt> exponentQ = BigInt::ModularInverse(exponent, q - 1);
    const std::optional<BigInt> inverseOfQ = BigInt::ModularInverse(q, p);
    if (!exponentP || !exponentQ || !inverseOfQ) return false;

    LoadPublicKey(p * q, exponent);
    m_Private = PrivateKey{p, q, *exponentP, *exponentQ, *inverseOfQ};
    return true;
}

bool RSACrypt::LoadPublicKey(const BigInt& modulus, uint32_t exponent) {
    Wipe();
    if (exponent == 0 || !modulus.IsOdd()) return false;
    m_Modulus = modulus;
    m_Exponent = exponent;
    return true;
}

RSAPublicKey RSACrypt::GetPublicKey() const {
    RSAPublicKey key{.exponent = m_Exponent};
    CopyModulus(key.modulus);
    return key;
}

RSAPrivateKey RSACrypt::GetPrivateKey() const {
    RSAPrivateKey key;
    if (m_Private) {
        m_Private->p.CopyTo(key.p);
        m_Private->q.CopyTo(key.q);
    }
    return key;
}

std::optional<BigInt> RSACrypt::EncryptBlock(const BigInt& block) const {
    if (block >= m_Modulus) return std::nullopt;
    return BigInt::ModularPower(block, m_Exponent, m_Modulus);
}

// By the Chinese remainder theorem: two powers of half the size, and the number that agrees with both.
std::optional<BigInt> RSACrypt::DecryptBlock(const BigInt& block) const {
    if (!m_Private) return std::nullopt;
    const auto& [p, q, exponentP, exponentQ, inverseOfQ] = *m_Private;

    const BigInt moduloP = BigInt::ModularPower(block, exponentP, p);
    const BigInt moduloQ = BigInt::ModularPower(block, exponentQ, q);
    return moduloQ + inverseOfQ * (moduloP + p - moduloQ) % p * q;
}

}  // namespace vexil::net
