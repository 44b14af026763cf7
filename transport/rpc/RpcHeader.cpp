/*
 * Writes and reads what precedes a remote call's arguments, and the message that tells a caller
 * which index stands for a name. Writer and reader go through the same fields in the same order,
 * so a change to one needs the same change in the other. Read builds on ReadProcedure and, when it
 * succeeds, leaves the stream at the first argument bit.
 */
#include "transport/rpc/RpcHeader.h"

#include "transport/text/StringCompressor.h"
#include "transport/wire/MessageIdentifiers.h"

namespace vexil::net {
namespace {

void WriteName(BitStream& message, std::string_view name) {
    StringCompressor::Reference()->EncodeString(name, RpcHeader::kMaxNameLength, message);
}

bool ReadName(BitStream& message, std::string& name) {
    return StringCompressor::Reference()->DecodeString(name, RpcHeader::kMaxNameLength, message);
}

bool ReadIndex(BitStream& message, uint8_t& index) {
    return message.ReadCompressedBytes({&index, 1});
}

}  // namespace

void RpcHeader::Write(BitStream& message) const {
    if (timeStamp) {
        // The time goes before the call's own identifier, so a message with a time begins with
        // ID_TIME_STAMP.
        message.WriteUInt8(ID_TIME_STAMP);
        message.WriteUInt64(*timeStamp);
    }
    message.WriteUInt8(ID_RPC_CALL);
    message.WriteBit(name.has_value());
    if (name) {
        WriteName(message, *name);
    } else {
        message.WriteCompressedBytes(BytesOf(index));
    }
    message.WriteBit(isBlocking);
    message.WriteCompressedUInt32(argumentBits);
    message.WriteBit(networkID.has_value());
    if (networkID) message.WriteNetworkID(*networkID);
}

// The optional fields are set before their values are read and are not cleared beforehand. So
// start from a fresh header, and do not use its fields after an error.
const char* RpcHeader::ReadProcedure(BitStream& message) {
    uint8_t id = 0;
    bool hasName;
    const bool isCut = !message.ReadUInt8(id) ||
                       (id == ID_TIME_STAMP && !(message.ReadUInt64(timeStamp.emplace()) && message.ReadUInt8(id)));
    if (isCut || !message.ReadSingleBit(hasName)) {
        return "Internal RPC error. Bitstream not long enough, could not see if RPC name was encoded.";
    }
    if (hasName && !ReadName(message, name.emplace())) {
        return "Internal RPC error. Could not decode unique RPC name identifier.";
    }
    // A call by name leaves `index` at kNoIndex.
    if (!hasName && !ReadIndex(message, index))
        return "Internal RPC error. Could not read RPC index value from bitstream.";
    return nullptr;
}

const char* RpcHeader::Read(BitStream& message) {
    if (const char* error = ReadProcedure(message)) return error;
    if (!message.ReadSingleBit(isBlocking)) {
        return "Internal RPC error. Bitstream not long enough, could not check blocking command status.";
    }
    if (!message.ReadCompressedUInt32(argumentBits)) return "Internal RPC error. Could not get RPC parameter length.";

    bool hasNetworkID;
    if (!message.ReadSingleBit(hasNetworkID)) {
        return "Internal RPC error. Bitstream not long enough, could not see if network ID was encoded.";
    }
    if (hasNetworkID && !message.ReadNetworkID(networkID.emplace())) {
        return "Internal RPC error. Could not read encoded network ID.";
    }
    return nullptr;
}

void WriteIndexMapping(BitStream& message, std::string_view name, uint8_t index) {
    message.WriteUInt8(ID_RPC_INDEX_MAPPING);
    WriteName(message, name);
    message.WriteCompressedBytes(BytesOf(index));
}

void ReadIndexMapping(ByteSpan message, RPCMap& map) {
    // Skips the identifier, so the message must have at least that one byte.
    BitStream fields(message.subspan(1));
    std::string name;
    uint8_t index;
    // A message cut short changes nothing in the map. An index of kNoIndex makes the map forget
    // the name.
    if (ReadName(fields, name) && ReadIndex(fields, index)) map.RecordRemoteIndex(name, index);
}

}  // namespace vexil::net
