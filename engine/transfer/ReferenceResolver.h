#pragma once

#include <cstdint>

namespace vexil {

/// A reference as a serialized file stores it.
struct LocalIdentifier {
    int32_t fileID = 0;  ///< 0: the file itself; n: its n-th external reference.
    int32_t pathID = 0;  ///< 0: no object.

    bool operator==(const LocalIdentifier&) const = default;
};

/// Translates the references of the file being read.
class ReferenceResolver {
public:
    virtual int32_t LocalIdentifierToInstanceID(LocalIdentifier identifier) = 0;

protected:
    ~ReferenceResolver() = default;
};

/// Translates references for the file being written.
class ReferenceEncoder {
public:
    virtual LocalIdentifier InstanceIDToLocalIdentifier(int32_t instanceID) = 0;

protected:
    ~ReferenceEncoder() = default;
};

}  // namespace vexil
