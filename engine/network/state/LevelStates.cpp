/*
 * Keeps the newest state of each view as plain bytes, so that it can be handed out later as a full
 * state. Receive() applies each message to the record before it, read once as numbers and once as
 * animation playbacks, and Take() picks the reading that fits. ChangeLevel() puts the states of
 * taken views aside under the level being left, and Restore() brings a level's states back.
 */
#include "engine/network/state/LevelStates.h"

#include <cstring>

#include "engine/network/state/StateSerializer.h"

namespace vexil {
namespace {

constexpr size_t kNumberBytes = 4;
constexpr size_t kPlaybackBytes = 1 + 2 * kNumberBytes;  ///< A flag, the weight and the time.
// One bit for the flag and one for each of two unchanged numbers.
constexpr size_t kLeastPlaybackBits = 3;
/// Far more than any view has. A number that has not changed takes a single bit, so a message could fill the memory.
constexpr size_t kMaxStateBytes = 16 << 10;

/// The next base. The zeros that fill up the last byte of a message make it a little too long, which does no harm.
std::vector<uint8_t> Follow(const std::vector<uint8_t>& base, BitStream state, bool isAnimation) {
    std::vector<uint8_t> record;
    StateSerializer reader(state, &record, base, StateSerializer::kReading);
    // A single changed number takes 33 bits, so 5 bytes, and the 7 spare zeros may be read as 7
    // unchanged ones.
    while (reader.IsOk() && record.size() < kMaxStateBytes &&
           state.GetUnreadBits() >= (isAnimation ? kLeastPlaybackBits : 1)) {
        bool isEnabled = false;
        int32_t number = 0;
        if (isAnimation) {
            reader.SerializeBool(isEnabled);
            reader.SerializeInt(number);
        }
        reader.SerializeInt(number);
    }
    return record;
}

BitStream PackInFull(const std::vector<uint8_t>& base, bool isAnimation) {
    BitStream state;
    const auto writeNumber = [&](size_t offset) {
        uint32_t number;
        std::memcpy(&number, &base[offset], kNumberBytes);
        state.WriteOneBit();
        state.WriteUInt32(number);
    };
    const size_t stride = isAnimation ? kPlaybackBytes : kNumberBytes;
    for (size_t i = 0; i + stride <= base.size(); i += stride) {
        if (isAnimation) {
            state.WriteBit(base[i] != 0);
            writeNumber(i + 1);
        }
        // For the second playback i is 9, so its weight is read at 10 and its time at 9 + 9 - 4 =
        // 14.
        writeNumber(i + stride - kNumberBytes);
    }
    return state;
}

}  // namespace

void LevelStates::Receive(const NetworkViewID& viewID, uint8_t id, const BitStream& state, bool hasView) {
    // A full state starts from an empty record and clears levelLeft too. A change for an unknown
    // view has nothing to build on and is dropped.
    if (id == ID_VIEW_FULL_STATE) m_States[viewID] = {};
    const auto found = m_States.find(viewID);
    if (found == m_States.end()) return;

    State& known = found->second;
    known.numbers = Follow(known.numbers, state, /*isAnimation=*/false);
    known.playbacks = Follow(known.playbacks, state, /*isAnimation=*/true);
    known.isTaken = hasView;
}

std::optional<BitStream> LevelStates::Take(const NetworkViewID& viewID, bool isAnimation) {
    const auto found = m_States.find(viewID);
    if (found == m_States.end() || found->second.levelLeft) return std::nullopt;
    found->second.isTaken = true;
    return PackInFull(isAnimation ? found->second.playbacks : found->second.numbers, isAnimation);
}

void LevelStates::ChangeLevel(int from, int to) {
    for (auto& [id, state] : m_States) {
        if (state.isTaken && !state.levelLeft) state.levelLeft = from;
    }
    // Loading the same level again discards its states: after going from 1 to 2, a change from 2
    // to 2 erases those put aside under 2 and keeps those under 1.
    if (from == to) std::erase_if(m_States, [=](const auto& entry) { return entry.second.levelLeft == to; });
}

std::vector<NetworkViewID> LevelStates::Restore(const NetworkViewID& viewID, int level) {
    std::vector<NetworkViewID> restored;
    const auto found = m_States.find(viewID);
    // The view must itself be put aside under this level; it then brings back the others of that
    // level with it.
    if (found == m_States.end() || found->second.levelLeft != level) return restored;
    for (auto& [id, state] : m_States) {
        if (state.levelLeft != level) continue;
        state.levelLeft.reset();
        restored.push_back(id);
    }
    return restored;
}

}  // namespace vexil
