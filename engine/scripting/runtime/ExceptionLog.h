#pragma once

#include <string>
#include <string_view>

#include "engine/object/ClassID.h"
#include "engine/scripting/runtime/Mono.h"

namespace vexil {

/// Logs an exception that script code threw, with its stack trace and the script line that it came from.
void LogMonoException(MonoObject* exception, InstanceID context = 0);

struct SourceLocation {
    std::string file;
    int line = -1;

    bool operator==(const SourceLocation&) const = default;
};

/// The first "(at file:line)" of a trace that is the game's own: relative, or in the data folder. Else the first.
SourceLocation FindSourceLocation(std::string_view trace, std::string_view dataFolder);

}  // namespace vexil
