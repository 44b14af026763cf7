#pragma once

#include <cstdint>
#include <optional>

namespace ph::Spatial {

/// Identifies one structure, among all in the process, in one state. A result computed from the structure still holds
/// while the handle and the change count are what they were.
class Signature {
public:
    Signature();
    ~Signature();
    Signature(const Signature&) = delete;
    Signature& operator=(const Signature&) = delete;

    void NoteChange() { ++changeCount; }
    uint32_t GetChangeCount() const { return changeCount; }

    /// Nothing if 65,535 other signatures were alive when this one was made.
    std::optional<uint32_t> GetHandle() const { return handle; }

    /// For the library's shutdown: reports any signature that is still alive.
    static void ReleaseManager();

private:
    std::optional<uint32_t> handle;
    uint32_t changeCount = 0;
};

}  // namespace ph::Spatial
