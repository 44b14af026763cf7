#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace vexil {

/// Gives the controls of one script their IDs. It remembers which hint got which ID, so that the same hints in the same
/// order get the same IDs in every pass. IDs start at 1 and are unique in the process.
class IDList {
public:
    /// Starts a pass.
    void ResetIdx() { m_Index = 0; }

    /// The ID of the next entry with that hint; a new one if there is none.
    int32_t CalculateNextFromHintList(int32_t hint);

    /// Makes the entry with that ID the next, if it is still ahead.
    void SkipToControlID(int32_t controlID);

private:
    struct Entry {
        int32_t hint;
        int32_t controlID;
    };

    std::vector<Entry> m_Entries;
    size_t m_Index = 0;
};

}  // namespace vexil
