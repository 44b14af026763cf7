/*
 * Runs AES in place over whole blocks in ECB, CBC or one-bit cipher feedback. MakeKey and SetMode
 * check their arguments before they store anything, so a refused call leaves the earlier setup in
 * force. Encrypt and Decrypt check the key's direction and hand over to Run, which carries a
 * feedback block from one block to the next. That feedback is a local copy of the initialization
 * vector, so each call starts a new chain.
 */
#include "transport/security/BlockCipher.h"

#include <algorithm>
#include <utility>

#include "transport/system/Random.h"

namespace vexil::net {
namespace {

// Shifts the block left as one 128-bit number whose first byte is the highest. Going from the last
// byte to the first, `bit` carries each byte's old top bit into its neighbour.
void ShiftIn(Aes::Block& block, bool bit) {
    for (size_t i = block.size(); i-- > 0;)
        block[i] = static_cast<uint8_t>(block[i] << 1 | std::exchange(bit, block[i] >> 7));
}

}  // namespace

CipherResult BlockCipher::MakeKey(CipherDirection direction, size_t keyBits, ByteSpan material) {
    if (direction != CipherDirection::Encrypt && direction != CipherDirection::Decrypt) return kBadKeyDirection;
    if ((keyBits != 128 && keyBits != 192 && keyBits != 256) || material.empty()) return kBadKeyMaterial;

    std::array<uint8_t, 32> key{};
    material = material.first(std::min(material.size(), keyBits / 8));
    // Material that is short or ends at a zero byte leaves the rest of the key as the zeros set
    // above.
    std::copy(material.begin(), std::ranges::find(material, 0), key.begin());
    m_Key.emplace(ByteSpan(key).first(keyBits / 8));
    m_Direction = direction;
    return kCipherOk;
}

CipherResult BlockCipher::SetMode(CipherMode mode, std::optional<Aes::Block> initializationVector) {
    if (mode < CipherMode::ECB || mode > CipherMode::CFB1) return kBadCipherMode;
    if (!initializationVector) FillSecureRandom(std::as_writable_bytes(std::span(initializationVector.emplace())));
    m_Mode = mode;
    m_InitializationVector = *initializationVector;
    return kCipherOk;
}

int64_t BlockCipher::Encrypt(std::span<uint8_t> bytes) const {
    if (!m_Key || m_Direction != CipherDirection::Encrypt) return kBadCipherState;
    return Run(CipherDirection::Encrypt, bytes);
}

int64_t BlockCipher::Decrypt(std::span<uint8_t> bytes) const {
    // Cipher feedback runs the block cipher forwards in both directions, so either key will do.
    if (!m_Key || (m_Direction != CipherDirection::Decrypt && m_Mode != CipherMode::CFB1)) return kBadCipherState;
    return Run(CipherDirection::Decrypt, bytes);
}

int64_t BlockCipher::Run(CipherDirection direction, std::span<uint8_t> bytes) const {
    Aes::Block feedback = m_InitializationVector;
    size_t done = 0;
    for (; done + Aes::kBlockBytes <= bytes.size(); done += Aes::kBlockBytes) {
        RunBlock(direction, bytes.subspan(done).first<Aes::kBlockBytes>(), feedback);
    }
    // A partial block at the end stays untouched and uncounted: 40 bytes give 2 blocks and 256
    // bits.
    return static_cast<int64_t>(done * 8);
}

void BlockCipher::RunBlock(CipherDirection direction, Aes::BlockSpan block, Aes::Block& feedback) const {
    if (m_Mode == CipherMode::CFB1) return FeedBackBitByBit(direction, block, feedback);
    if (m_Mode == CipherMode::ECB) {
        return direction == CipherDirection::Encrypt ? m_Key->Encrypt(block) : m_Key->Decrypt(block);
    }

    // Decryption overwrites `feedback` before it needs the old value, hence the copy.
    const Aes::Block previous = feedback;
    if (direction == CipherDirection::Encrypt) {
        Aes::Xor(block, previous);
        m_Key->Encrypt(block);
        std::ranges::copy(block, feedback.begin());
    } else {
        // The next block needs this ciphertext, so it must be saved before it is deciphered in
        // place.
        std::ranges::copy(block, feedback.begin());
        m_Key->Decrypt(block);
        Aes::Xor(block, previous);
    }
}

void BlockCipher::FeedBackBitByBit(CipherDirection direction, Aes::BlockSpan block, Aes::Block& feedback) const {
    for (uint8_t& byte : block) {
        for (uint8_t bit = 0x80; bit != 0; bit >>= 1) {
            // The block cipher works in place, so it gets a copy; `feedback` itself must survive
            // to be shifted.
            Aes::Block keyStream = feedback;
            m_Key->Encrypt(keyStream);
            // When deciphering, the ciphertext bit is the one read here, before the XOR below
            // changes it. When enciphering, it is the bit after the XOR. Both directions thus
            // shift in the same bit and stay in step.
            const bool input = byte & bit;
            if (keyStream[0] & 0x80) byte ^= bit;
            ShiftIn(feedback, direction == CipherDirection::Encrypt ? byte & bit : input);
        }
    }
}

}  // namespace vexil::net
