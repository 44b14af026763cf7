#pragma once

#include <array>
#include <vector>

#include "base/containers/List.h"
#include "engine/network/views/NetworkViewID.h"
#include "engine/object/PPtr.h"

namespace vexil {

class NetworkView;

/// The lists that the network views put themselves on.
struct ViewLists {
    /// Every message names a view, so the enabled ones are also filed by number.
    List<NetworkView>& GetBucket(const NetworkViewID& id) { return buckets[id.number % buckets.size()]; }

    List<NetworkView> all;                  ///< From their awakening on.
    List<NetworkView> synced;               ///< Enabled, and sending state.
    std::vector<PPtr<NetworkView>> loaded;  ///< Parts of a level, since the manager last looked.
    std::array<List<NetworkView>, 256> buckets;
};

}  // namespace vexil
