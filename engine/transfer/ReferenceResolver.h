#pragma once

#include <cstdint>

namespace vexil {

/// A reference as a serialized file stores it.
struct LocalIdentifier {
    int32_t fileID = 0;  ///< 0: the file itself; n: its n-th external reference.
    int32_t pathID = 0;  ///< 0: no object.

    bool operator==(const LocalIdentifier&) const = default;
};

/// Translates between instance IDs and the references of the file being read or written.
class ReferenceResolver {
public:
    virtual int32_t LocalIdentifierToInstanceID(LocalIdentifier identifier) = 0;
    virtual LocalIdentifier InstanceIDToLocalIdentifier(int32_t instanceID) = 0;

protected:
    ~ReferenceResolver() = default;
};

}  // namespace vexil
