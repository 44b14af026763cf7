/*
 * Encrypts and decrypts single 16-byte blocks in place with AES. The substitution tables are
 * computed at compile time, and the constructor expands the key into m_RoundKeys, which both
 * directions then only read. Decrypt undoes the steps of Encrypt in reverse order. Blocks are not
 * chained here, so that is up to the caller.
 */
#include "transport/security/Aes.h"

#include <algorithm>

// The state is a block's bytes in order, so byte 4 * column + row.

namespace vexil::net {
namespace {

using Box = std::array<uint8_t, 256>;
using Word = std::array<uint8_t, 4>;

/// Times x in GF(2^8).
constexpr uint8_t Double(uint8_t a) {
    // When the top bit is shifted out, 0x1B brings the result back into the field: 0x80 becomes
    // 0x1B.
    return static_cast<uint8_t>(a << 1 ^ (a >> 7) * 0x1B);
}

/// Each byte's inverse in GF(2^8), under the standard's affine map.
constexpr Box MakeSBox() {
    // The powers of 3 run through every element but 0, and 3^i times 3^(255 - i) is 1.
    Box powers{1};
    // A value plus its double is three times the value: 1, 3, 5, 15 and so on.
    for (size_t i = 1; i < powers.size(); ++i) powers[i] = powers[i - 1] ^ Double(powers[i - 1]);

    constexpr uint8_t kOffset = 0x63;
    // Sets the entry for 0, which has no inverse and which the loop does not reach.
    Box box{kOffset};
    for (size_t i = 0; i < 255; ++i) {
        const uint8_t b = powers[255 - i];
        // For i = 0 both powers are 1, and entry 1 becomes 0x1F ^ 0x63 = 0x7C.
        box[powers[i]] = b ^ std::rotl(b, 1) ^ std::rotl(b, 2) ^ std::rotl(b, 3) ^ std::rotl(b, 4) ^ kOffset;
    }
    return box;
}

constexpr Box Invert(const Box& box) {
    Box inverse{};
    for (size_t i = 0; i < box.size(); ++i) inverse[box[i]] = static_cast<uint8_t>(i);
    return inverse;
}

constexpr Box kSBox = MakeSBox();
constexpr Box kInverseSBox = Invert(kSBox);

/// SubBytes and ShiftRows in one: row r moves left by r * `shift` columns.
void SubstituteAndShift(Aes::BlockSpan state, const Box& box, size_t shift) {
    Aes::Block shifted;
    // With shift 1, byte 1 comes from byte 5, one column on. A shift of 3 completes the turn of
    // four columns, and so undoes it. The copy is needed because bytes are read after their places
    // would have been overwritten.
    for (size_t i = 0; i < shifted.size(); ++i) shifted[i] = box[state[(i + i % 4 * shift * 4) % shifted.size()]];
    std::ranges::copy(shifted, state.begin());
}

void MixColumns(Aes::BlockSpan state) {
    for (size_t at = 0; at < state.size(); at += 4) {
        const Word a{state[at], state[at + 1], state[at + 2], state[at + 3]};
        const uint8_t sum = a[0] ^ a[1] ^ a[2] ^ a[3];
        // Works out to 2 * a[row] + 3 * a[row + 1] plus the other two bytes, with a single
        // doubling.
        for (size_t row = 0; row < 4; ++row) state[at + row] ^= sum ^ Double(a[row] ^ a[(row + 1) % 4]);
    }
}

/// The inverse polynomial is the forward one times 4x^2 + 5.
void UnmixColumns(Aes::BlockSpan state) {
    for (size_t column = 0; column < state.size(); column += 4) {
        for (const size_t at : {column, column + 1}) {
            // Four times the sum of two bytes, added to both, makes 5 times the one plus 4 times
            // the other.
            const uint8_t term = Double(Double(state[at] ^ state[at + 2]));
            state[at] ^= term;
            state[at + 2] ^= term;
        }
    }
    MixColumns(state);
}

}  // namespace

// Keys must have 16, 24 or 32 bytes, which give 10, 12 or 14 rounds.
Aes::Aes(ByteSpan key) : m_Rounds(key.size() / 4 + 6) {
    const auto schedule = [this](size_t at) -> uint8_t& { return m_RoundKeys[at / kBlockBytes][at % kBlockBytes]; };
    for (size_t at = 0; at < key.size(); ++at) schedule(at) = key[at];

    uint8_t roundConstant = 1;
    for (size_t at = key.size(); at < (m_Rounds + 1) * kBlockBytes; at += 4) {
        Word word{schedule(at - 4), schedule(at - 3), schedule(at - 2), schedule(at - 1)};
        if (at % key.size() == 0) {
            // Turns the word left by one byte and substitutes each byte. This happens once per key
            // length.
            word = {kSBox[word[1]], kSBox[word[2]], kSBox[word[3]], kSBox[word[0]]};
            word[0] ^= roundConstant;
            roundConstant = Double(roundConstant);
        } else if (key.size() == 32 && at % key.size() == 16) {
            // The longest keys get one more substitution, halfway through each key length.
            for (uint8_t& byte : word) byte = kSBox[byte];
        }
        for (size_t i = 0; i < 4; ++i) schedule(at + i) = schedule(at + i - key.size()) ^ word[i];
    }
}

void Aes::Encrypt(BlockSpan block) const {
    Xor(block, m_RoundKeys[0]);
    for (size_t round = 1; round <= m_Rounds; ++round) {
        SubstituteAndShift(block, kSBox, 1);
        // The last round has no column mixing, so Decrypt leaves it out in the round it undoes
        // first.
        if (round < m_Rounds) MixColumns(block);
        Xor(block, m_RoundKeys[round]);
    }
}

void Aes::Decrypt(BlockSpan block) const {
    for (size_t round = m_Rounds; round >= 1; --round) {
        // The round key was added after the mixing, so it has to come off before UnmixColumns.
        Xor(block, m_RoundKeys[round]);
        if (round < m_Rounds) UnmixColumns(block);
        SubstituteAndShift(block, kInverseSBox, 3);
    }
    Xor(block, m_RoundKeys[0]);
}

}  // namespace vexil::net
