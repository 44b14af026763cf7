#pragma once

#include <optional>

#include "engine/assets/files/SerializedFileFormat.h"

namespace vexil {

class CacheBase;

enum class EngineVersionCheck { kExact, kAny };

/// Reads the header and the metadata of the serialized file that runs from `baseOffset` to the end of `cache`.
/// Nothing if they are damaged, or if they were built for another platform, engine version or layout of stored fields
/// (which is logged).
std::optional<SerializedFileMetadata> ReadMetadata(CacheBase& cache, size_t baseOffset, EngineVersionCheck check);

}  // namespace vexil
