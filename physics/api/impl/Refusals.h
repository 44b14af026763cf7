#pragma once

// How the public objects report a call that they do not carry out.

#include <source_location>

namespace ph {

/// A public call: its name in messages, and the place that reports for it. It converts from the name.
struct Operation {
    Operation(const char* operationName, std::source_location location = std::source_location::current())
        : name(operationName), where(location) {}

    const char* name;
    std::source_location where;
};

/// Reports an invalid argument, as "<classWord>::<operation>: <reason>".
void reportRefusal(const char* classWord, Operation operation, const char* reason);

/// The same for a description that is not valid. `fault` is what its `findFault` gave.
void reportInvalidDesc(const char* classWord, Operation operation, const char* reason, const char* fault);

/// Reports that the call was skipped, because another thread holds a scene.
void reportBusyScene(Operation operation);

}  // namespace ph
