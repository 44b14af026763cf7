#pragma once

#include <span>
#include <string_view>

#include "engine/object/ClassID.h"

namespace vexil {

/// The logical name of the built-in resources file, by which other files refer to it.
inline constexpr const char* kBuiltinResourcesPath = "library/vexil default resources";

/// Its name in the data folder.
inline constexpr const char* kBuiltinResourcesFileName = "vexil default resources";

/// A name under which engine code may ask for an asset of the built-in resources file.
struct BuiltinResourceInfo {
    ClassID classID;
    int32_t pathID;
    std::string_view name;  ///< Unique only together with the class.
};

/// Every reserved name and path ID. The file need not hold them all.
std::span<const BuiltinResourceInfo> GetBuiltinResourceTable();

}  // namespace vexil
