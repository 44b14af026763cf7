#pragma once

#include "physics/scene/compartments/MirrorManager.h"

namespace ph {

/// The mirror manager as a compartment's thread sees it. The main scene is stepping meanwhile, so changes to the
/// regions are kept for later; all else is passed on.
class BufferedManager final : public ICoreMirrorManager {
public:
    /// With `directApply`, a new region gets its static triangles at once, and only its volume later.
    BufferedManager(MirrorManager& target, bool directApply) : manager(target), appliesDirectly(directApply) {}

    /// While no scene steps.
    void applyCommands();

    void addBounds(Client& client, const PhBounds3& bounds, uint32_t value) override;
    void removeBounds(Client& client, const PhBounds3& bounds) override;

    Shape* acquireShapeMirror(Client& client, Shape& source) override {
        return manager.acquireShapeMirror(client, source);
    }
    Shape* findShapeMirror(Client& client, const Shape& source) override {
        return manager.findShapeMirror(client, source);
    }
    void releaseShapeMirror(const Shape* copy) override { manager.releaseShapeMirror(copy); }
    bool createStaticMesh(Client& client, const PhBounds3& bounds) override {
        return manager.createStaticMesh(client, bounds);
    }
    bool releasePendingMeshes(Client& client) override { return manager.releasePendingMeshes(client); }

    void changeShapeCounts(Client& client, std::span<Shape* const> sources, std::span<const int32_t> deltas) override {
        manager.changeShapeCounts(client, sources, deltas);
    }

private:
    struct Command {
        Client* client;
        PhBounds3 bounds;
        uint32_t value;
        bool adds;
    };

    MirrorManager& manager;
    bool appliesDirectly;
    PhArray<Command> commands;
};

}  // namespace ph
