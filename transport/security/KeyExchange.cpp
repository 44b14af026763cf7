/*
 * Agrees on a connection key in two messages. WriteChallenge sends a fresh cookie and the RSA
 * public key; AnswerChallenge returns the cookie with a random block encrypted under that key, and
 * ReadAnswer decrypts it. Both ends then derive the same key from cookie and block. The caller
 * keeps the cookie in between, as ReadAnswer needs it for comparison.
 */
#include "transport/security/KeyExchange.h"

#include "transport/system/Random.h"
#include "transport/wire/MessageIdentifiers.h"

namespace vexil::net {
namespace {

/// The rest of the random block is zeros.
constexpr size_t kRandomWords = 5;

// CopyTo writes every word, so the block needs no initial value, and leading zeros that BigInt
// dropped come back.
RSABlock ToBlock(const BigInt& number) {
    RSABlock block;
    number.CopyTo(block);
    return block;
}

void WriteBlock(BitStream& message, const RSABlock& block) {
    for (const uint32_t word : block) message.WriteUInt32(word);
}

RSABlock ReadBlock(BitStream& message) {
    RSABlock block{};
    for (uint32_t& word : block) message.ReadUInt32(word);
    return block;
}

KeyExchange::Cookie MakeCookie(const SystemAddress& requester) {
    // The secret is new for each cookie and is not kept, so a cookie cannot be computed again
    // later from the address.
    std::array<uint8_t, 20> secret;
    FillSecureRandom(std::as_writable_bytes(std::span(secret)));
    CSHA1 sha1;
    for (const ByteSpan field : {BytesOf(requester.ip), BytesOf(requester.port), ByteSpan(secret)}) sha1.Append(field);
    sha1.Finish();
    return sha1.Digest();
}

KeyExchange::Cookie ReadCookie(BitStream& message) {
    KeyExchange::Cookie cookie{};
    // Skips the message identifier, which both messages carry ahead of the cookie.
    message.IgnoreBytes(1);
    message.ReadBytes(cookie);
    return cookie;
}

ConnectionKey DeriveKey(const KeyExchange::Cookie& cookie, const RSABlock& randomBlock) {
    const auto blockBytes = std::bit_cast<std::array<uint8_t, sizeof(RSABlock)>>(randomBlock);
    ConnectionKey key;
    // Only the first 16 bytes of the cookie and of the block enter the key.
    for (size_t i = 0; i < key.size(); ++i) key[i] = cookie[i] ^ blockBytes[i];
    return key;
}

}  // namespace

bool KeyExchange::Enable(const std::optional<RSAPublicKey>& publicKey, const std::optional<RSAPrivateKey>& privateKey) {
    m_IsEnabled = true;
    m_AreKeysOurOwn = !publicKey && !privateKey;

    // A private key takes precedence when both are given.
    if (privateKey) return m_Keys.LoadPrivateKey(BigInt(privateKey->p), BigInt(privateKey->q));
    if (publicKey) return m_Keys.LoadPublicKey(BigInt(publicKey->modulus), publicKey->exponent);
    m_Keys.CreateKeys();
    return true;
}

void KeyExchange::RemoveExemption(std::optional<std::string_view> ip) {
    // Without an address every pattern goes. With one, the test is the same as in IsExempt, so
    // that address is no longer exempt afterwards.
    std::erase_if(m_Exemptions, [ip](const SharedString& pattern) { return !ip || pattern.MatchesAddress(*ip); });
}

bool KeyExchange::IsExempt(std::string_view ip) const {
    return std::ranges::any_of(m_Exemptions, [ip](const SharedString& pattern) { return pattern.MatchesAddress(ip); });
}

KeyExchange::Cookie KeyExchange::WriteChallenge(const SystemAddress& requester, BitStream& challenge) const {
    const Cookie cookie = MakeCookie(requester);
    const RSAPublicKey key = m_Keys.GetPublicKey();
    // AnswerChallenge reads the fields in this same order: identifier, cookie, exponent, modulus.
    challenge.WriteUInt8(ID_SECURE_CHALLENGE);
    challenge.WriteBytes(cookie);
    challenge.WriteUInt32(key.exponent);
    WriteBlock(challenge, key.modulus);
    return cookie;
}

std::optional<ConnectionKey> KeyExchange::AnswerChallenge(ByteSpan challenge, BitStream& answer) const {
    BitStream fields(challenge);
    const Cookie cookie = ReadCookie(fields);
    RSAPublicKey offered;
    fields.ReadUInt32(offered.exponent);
    offered.modulus = ReadBlock(fields);
    // Only a side that was enabled with a given key has something to compare the offer with;
    // otherwise the offered key is used as it comes.
    if (m_IsEnabled && !m_AreKeysOurOwn && offered != m_Keys.GetPublicKey()) return std::nullopt;

    RSABlock randomBlock{};
    // Words run from the least significant up, so filling the first five keeps the number below
    // 2^160.
    FillSecureRandom(std::as_writable_bytes(std::span(randomBlock).first(kRandomWords)));
    RSACrypt responder;
    responder.LoadPublicKey(BigInt(offered.modulus), offered.exponent);
    const std::optional<BigInt> encrypted = responder.EncryptBlock(BigInt(randomBlock));
    if (!encrypted) return std::nullopt;

    // Nothing is written until encryption has succeeded, so a refusal leaves `answer` as it was.
    answer.WriteUInt8(ID_SECURE_ANSWER);
    answer.WriteBytes(cookie);
    WriteBlock(answer, ToBlock(*encrypted));
    return DeriveKey(cookie, randomBlock);
}

std::optional<ConnectionKey> KeyExchange::ReadAnswer(const Cookie& expected, ByteSpan answer) const {
    BitStream fields(answer);
    // Comparing first spares the private-key operation for an answer to some other challenge.
    if (ReadCookie(fields) != expected) return std::nullopt;
    const std::optional<BigInt> randomBlock = m_Keys.DecryptBlock(BigInt(ReadBlock(fields)));
    // ToBlock restores the zero words at the top, so DeriveKey sees the same block as on the
    // answering side.
    return randomBlock ? std::optional(DeriveKey(expected, ToBlock(*randomBlock))) : std::nullopt;
}

}  // namespace vexil::net
