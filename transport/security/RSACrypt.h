#pragma once

#include "transport/security/BigInt.h"
#include "transport/security/RSAKeys.h"

namespace vexil::net {

/// One RSA key, used in the textbook way: a block is a bare number below the modulus.
class RSACrypt {
public:
    void CreateKeys(size_t modulusWords = kRSAModulusWords);
    /// Derives the public key too. Like LoadPublicKey, it leaves no key at all when it fails.
    bool LoadPrivateKey(const BigInt& primeA, const BigInt& primeB);
    /// False for an exponent of 0 or an even modulus.
    bool LoadPublicKey(const BigInt& modulus, uint32_t exponent);
    void Wipe() { *this = RSACrypt(); }

    /// 0 without a key.
    uint32_t PublicExponent() const { return m_Exponent; }
    void CopyModulus(std::span<uint32_t> words) const { m_Modulus.CopyTo(words); }
    RSAPublicKey GetPublicKey() const;
    RSAPrivateKey GetPrivateKey() const;

    /// Nothing without a key, or for a block that is not below the modulus.
    std::optional<BigInt> EncryptBlock(const BigInt& block) const;
    /// Nothing without the private key.
    std::optional<BigInt> DecryptBlock(const BigInt& block) const;

private:
    struct PrivateKey {
        BigInt p, q;                  ///< p is the greater.
        BigInt exponentP, exponentQ;  ///< The private exponent modulo p - 1 and q - 1.
        BigInt inverseOfQ;            ///< Modulo p.
    };

    uint32_t m_Exponent = 0;
    BigInt m_Modulus;
    std::optional<PrivateKey> m_Private;
};

}  // namespace vexil::net
