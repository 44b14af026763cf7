#pragma once

#include <cstdint>

/// What a call into the sound engine answers. Nothing in it throws or logs.
enum class CHIME_RESULT : int32_t {
    kOk = 0,
    kAlreadyLocked = 1,
    kBadCommand = 2,  ///< Not for this kind of object.
    kNoFreeChannel = 10,
    kBadConnection = 14,  ///< It would close a cycle.
    kCorruptFile = 19,
    kCannotSeek = 20,
    kEndOfFile = 22,
    kFileNotFound = 23,
    kUnsupportedFormat = 25,
    kNeedsInitFlag = 31,
    kAlreadyInitialized = 32,
    kInternalError = 33,
    kInvalidFloat = 35,
    kInvalidHandle = 36,
    kInvalidParameter = 37,
    kInvalidPosition = 38,
    kInvalidSpeaker = 39,
    kOutOfMemory = 44,
    kCannotPointToMemory = 45,
    kNeeds3D = 49,
    kNeedsHardware = 50,
    kNotReady = 56,
    kOutputFailed = 62,
    kMissingPlugin = 68,
    kTooManyChannels = 79,
    kNotInitialized = 81,
    kUnsupportedVersion = 84,
};

namespace Chime {

using enum CHIME_RESULT;

}  // namespace Chime

/// Passes a failure on to the caller.
#define CHIME_TRY(call)                                                                  \
    do {                                                                                 \
        if (const CHIME_RESULT tried = (call); tried != CHIME_RESULT::kOk) return tried; \
    } while (false)
