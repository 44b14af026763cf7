#pragma once

#include "transport/security/CSHA1.h"
#include "transport/security/DatagramCipher.h"
#include "transport/security/RSACrypt.h"
#include "transport/system/NetTime.h"
#include "transport/text/SharedString.h"
#include "transport/wire/BitStream.h"

namespace vexil::net {

/// How two peers agree on a connection's key. The responder's challenge holds a cookie and its public key; the
/// requester answers with the cookie and a random block under that key; the connection's key is cookie XOR block.
/// The cookie is a hash of the requester's address and a secret, so the responder can check it without keeping it.
class KeyExchange {
public:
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
    void WriteChallenge(const SystemAddress& requester, BitStream& challenge);
    /// Nothing when the challenge's public key is unusable, or not the one that we were given.
    std::optional<ConnectionKey> AnswerChallenge(ByteSpan challenge, BitStream& answer) const;
    /// Nothing when the cookie is not one that we gave that address lately.
    std::optional<ConnectionKey> ReadAnswer(const SystemAddress& requester, ByteSpan answer) const;

private:
    using Secret = std::array<uint8_t, 20>;

    static CSHA1::Hash MakeCookie(const SystemAddress& requester, const Secret& secret);
    void RefreshSecurityCookie();

    bool m_IsEnabled = false;
    bool m_AreKeysOurOwn = false;  ///< Made here, so they say nothing of what key another peer should have.
    RSACrypt m_Keys;
    Secret m_Secret{}, m_PreviousSecret{};
    TimeMS m_SecretExpiry = 0;
    Vector<SharedString> m_Exemptions;
};

}  // namespace vexil::net
