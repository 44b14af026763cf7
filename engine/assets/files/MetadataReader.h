#pragma once

#include <optional>

#include "engine/assets/files/SerializedFileFormat.h"

namespace vexil {

class CacheBase;

enum class EngineVersionCheck { kExact, kAny };

/// Reads the header and the metadata of the serialized file that runs from `baseOffset` to the end of `cache`.
/// Nothing if they are damaged, or if they were built for another platform or engine version (which is logged).
std::optional<SerializedFileMetadata> ReadMetadata(CacheBase& cache, size_t baseOffset, EngineVersionCheck check);

}  // namespace vexil
