#pragma once

#include "transport/address/SystemAddress.h"
#include "transport/security/CSHA1.h"
#include "transport/security/DatagramCipher.h"
#include "transport/security/RSACrypt.h"
#include "transport/text/SharedString.h"
#include "transport/wire/BitStream.h"

namespace vexil::net {

/// How two peers agree on a connection's key. The responder's challenge holds a cookie and its public key; the
/// requester answers with the cookie and a random block under that key; the connection's key is cookie XOR block.
/// Every challenge has a cookie of its own, so that a recorded answer is of no use.
class KeyExchange {
public:
    using Cookie = CSHA1::Hash;

    static constexpr size_t kChallengeBytes = 89;
    static constexpr size_t kAnswerBytes = 85;

    /// With a key that is unusable, security is on all the same and nobody gets through.
    bool Enable(const std::optional<RSAPublicKey>& publicKey, const std::optional<RSAPrivateKey>& privateKey);
    void Disable() { m_IsEnabled = false; }
    bool IsEnabled() const { return m_IsEnabled; }

    void AddExemption(std::string_view pattern) { m_Exemptions.emplace_back(pattern); }
    void RemoveExemption(std::optional<std::string_view> ip);
    bool IsExempt(std::string_view ip) const;

    // The messages must have their exact lengths.
    Cookie WriteChallenge(const SystemAddress& requester, BitStream& challenge) const;
    /// Nothing when the challenge's public key is unusable, or not the one that we were given.
    std::optional<ConnectionKey> AnswerChallenge(ByteSpan challenge, BitStream& answer) const;
    /// Nothing unless it has the cookie of the challenge.
    std::optional<ConnectionKey> ReadAnswer(const Cookie& expected, ByteSpan answer) const;

private:
    bool m_IsEnabled = false;
    bool m_AreKeysOurOwn = false;  ///< Made here, so they say nothing of what key another peer should have.
    RSACrypt m_Keys;
    Vector<SharedString> m_Exemptions;
};

}  // namespace vexil::net
