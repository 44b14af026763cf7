#pragma once

#include "engine/network/views/NetworkViewID.h"

namespace vexil {

/// What a script is told of a message. It has the layout of the managed type. The defaults are for one being sent.
struct NetworkMessageInfo {
    double timeStamp = -1;  ///< When it was sent, in seconds on this peer's network clock.
    int32_t sender = kNoPlayer;
    NetworkViewID viewID;
};

}  // namespace vexil
