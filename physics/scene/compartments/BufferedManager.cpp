/*
 * Queues changes to the regions in the order of the calls and replays them on the mirror manager
 * in applyCommands. With direct application, addBounds also forwards the request at once, and the
 * replay then only registers the volume.
 */
#include "physics/scene/compartments/BufferedManager.h"

namespace ph {

void BufferedManager::addBounds(Client& client, const PhBounds3& bounds, uint32_t value) {
    commands.push_back({.client = &client, .bounds = bounds, .value = value, .adds = true});
    if (appliesDirectly) manager.addBoundsLocked(client, bounds, value);
}

void BufferedManager::removeBounds(Client& client, const PhBounds3& bounds) {
    commands.push_back({.client = &client, .bounds = bounds, .value = 0, .adds = false});
}

void BufferedManager::applyCommands() {
    // By index: a client that is told of a new region's shapes may add commands.
    for (size_t i = 0; i < commands.size(); ++i) {
        // Copied out of the array, because a command added during the calls below may move its
        // elements.
        const auto [client, bounds, value, adds] = commands[i];
        if (!adds) {
            manager.removeBounds(*client, bounds);
        } else if (appliesDirectly) {
            manager.registerBoundsVolume(*client, bounds);
        } else {
            manager.addBounds(*client, bounds, value);
        }
    }
    commands.clear();
}

}  // namespace ph
