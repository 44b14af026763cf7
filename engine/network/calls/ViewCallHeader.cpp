/*
 * Writes and reads the fields ahead of a view call's arguments. Both sides must keep the same
 * order, as nothing in the bits marks a field.
 */
#include "engine/network/calls/ViewCallHeader.h"

namespace vexil {
namespace {

// Just enough for the targets 0 to 3; a fifth would need a wider field.
constexpr size_t kTargetBits = 2;

}  // namespace

void ViewCallHeader::Write(BitStream& payload) const {
    const auto target = static_cast<uint8_t>(mode.target);
    viewID.Write(payload);
    payload.WriteBit(mode.isBuffered);
    payload.WriteBits(&target, kTargetBits);
    if (mode.target != RPCTarget::kOnePlayer) return;

    payload.WriteBit(forwardTo.has_value());
    if (forwardTo) payload.WriteUInt32(*forwardTo);
}

bool ViewCallHeader::Read(BitStream& payload) {
    uint8_t target = 0;
    if (!viewID.Read(payload) || !payload.ReadSingleBit(mode.isBuffered) || !payload.ReadBits(&target, kTargetBits)) {
        return false;
    }
    mode.target = RPCTarget{target};
    // A reused header must not keep an earlier call's player.
    forwardTo.reset();
    if (mode.target != RPCTarget::kOnePlayer) return true;

    bool isForwarded;
    return payload.ReadSingleBit(isForwarded) && (!isForwarded || ReadInt(payload, forwardTo.emplace()));
}

}  // namespace vexil
