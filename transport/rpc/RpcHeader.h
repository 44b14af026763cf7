#pragma once

#include "transport/rpc/RPCMap.h"

namespace vexil::net {

/// What comes before the arguments in an ID_RPC_CALL message, bit after bit:
///
///     [ID_TIME_STAMP, time] | ID_RPC_CALL | 1, name or 0, index | blocking | argument bits | 0 or 1, network ID
struct RpcHeader {
    /// The string compressor's limit, which counts a terminator.
    static constexpr int kMaxNameLength = 256;

    void Write(BitStream& message) const;
    /// These answer null, or what is wrong. The first stops after the name or the index.
    const char* ReadProcedure(BitStream& message);
    const char* Read(BitStream& message);

    std::optional<TimeMS> timeStamp;
    std::optional<std::string> name;  ///< Without it, the index names the procedure.
    uint8_t index = RPCMap::kNoIndex;
    bool isBlocking = false;
    uint32_t argumentBits = 0;
    std::optional<NetworkID> networkID;
};

/// ID_RPC_INDEX_MAPPING: the callee tells a caller who used a name what index to use next time.
void WriteIndexMapping(BitStream& message, std::string_view name, uint8_t index);
void ReadIndexMapping(ByteSpan message, RPCMap& map);

}  // namespace vexil::net
