#pragma once

#include <compare>
#include <functional>
#include <map>
#include <optional>
#include <unordered_map>
#include <vector>

#include "engine/object/ClassID.h"

namespace vexil {

/// The persistent manager's number for a path name.
using FileIndex = int32_t;

/// Where an object is stored.
struct SerializedObjectIdentifier {
    FileIndex file = 0;
    int32_t pathID = 0;

    auto operator<=>(const SerializedObjectIdentifier&) const = default;
};

/// The two-way map between stored objects and their instance IDs, which are positive and even.
class Remapper {
public:
    /// Gives an object its ID the first time it is named, whether or not it is ever loaded. 0 if it can have none.
    InstanceID GetOrCreateInstanceID(SerializedObjectIdentifier identifier);

    std::optional<SerializedObjectIdentifier> InstanceIDToSerializedObjectIdentifier(InstanceID id) const;
    void RemoveInstanceID(InstanceID id);
    /// Removes the IDs of one file's objects that fit.
    void RemoveObjects(FileIndex file, const std::function<bool(InstanceID)>& fits);

    /// Makes all later IDs greater than `id`.
    void RaiseHighestInstanceID(InstanceID id);

    /// Reserves a run of IDs for the objects of one file, so that a level's need no entries. Their path IDs must ascend
    /// from 1 on, and may have gaps. False if the IDs would overflow.
    bool OpenWindow(FileIndex file, std::vector<int32_t> pathIDs);

    /// Forgets the window: its objects can never be read again.
    void CloseWindow() { m_Window.reset(); }

    bool IsInWindow(InstanceID id) const { return m_Window && id > m_Window->base && id <= m_Window->end; }

private:
    struct Window {
        FileIndex file;
        InstanceID base;  ///< The nth object has the ID `base` + 2n. Without gaps, n is its path ID.
        InstanceID end;
        std::vector<int32_t> pathIDs;
    };

    std::map<SerializedObjectIdentifier, InstanceID> m_InstanceIDs;
    std::unordered_map<InstanceID, SerializedObjectIdentifier> m_Identifiers;
    InstanceID m_HighestInstanceID = 0;
    std::optional<Window> m_Window;
};

}  // namespace vexil
