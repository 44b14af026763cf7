#pragma once

#include <list>
#include <map>

#include "physics/foundation/FunctionRef.h"
#include "physics/scene/compartments/ClientMirror.h"
#include "physics/scene/fields/RawBoundsVolume.h"

namespace ph {

/// All that clients have of one actor of the main scene, which points at it.
struct ActorMirror : PhAllocateable<memoryTag::kActorMirror> {
    explicit ActorMirror(RbActor& actor) : source(actor) {}

    ClientMirror* findEntry(const ICoreMirrorManagerClient& client) const;

    RbActor& source;
    PhArray<std::unique_ptr<ClientMirror>> entries;
    uint32_t index = 0;  ///< In the manager's list.
};

/// Keeps copies of the main scene's shapes in the scenes of its clients, wherever those have regions.
///
/// A region is a volume in the main scene's broad phase. Its overlaps are reported while the clients' scenes are
/// stepping, so they are only queued, and `beginStep` acts on them. Every function takes the main scene's lock. Unless
/// it says otherwise, it must not be called while a scene steps.
class MirrorManager final : public ICoreMirrorManager {
public:
    /// Installs itself as the scene's mirror hook, and must not outlive it.
    explicit MirrorManager(Scene& mainScene);
    ~MirrorManager();

    /// Before any of the scenes steps: makes, updates and releases the copies. Clients that step before the main scene,
    /// not beside it, have no need to look ahead.
    void beginStep(bool clientsLookAhead = true);
    /// Gives the main scene's bodies the velocities that clients gave their copies.
    void transferVelocities();
    /// Drops every region and every copy.
    void releaseAll();

    // Changes of the main scene's shapes and actors reach their copies at the next step, except for these.

    void onShapeReleased(Shape& shape);
    void onActorReleased(RbActor& actor);
    void onMeshChanged(const Shape& shape);
    /// The former skeleton may be released at once. May be called from a callback of the main scene's step.
    void onSkeletonChanged(const Shape& shape);

    /// Adding a region in two halves, for a client that needs its static triangles in the middle of a step. The first
    /// half only counts another reference if the region exists.
    void addBoundsLocked(Client& client, const PhBounds3& bounds, uint32_t value);
    void registerBoundsVolume(Client& client, const PhBounds3& bounds);

    void addBounds(Client& client, const PhBounds3& bounds, uint32_t value) override;
    void removeBounds(Client& client, const PhBounds3& bounds) override;

    // A client may call these from its own step.
    Shape* acquireShapeMirror(Client& client, Shape& source) override;
    Shape* findShapeMirror(Client& client, const Shape& source) override;
    void releaseShapeMirror(const Shape* copy) override;
    void changeShapeCounts(Client& client, std::span<Shape* const> sources, std::span<const int32_t> deltas) override;
    bool createStaticMesh(Client& client, const PhBounds3& bounds) override;
    bool releasePendingMeshes(Client& client) override;

private:
    /// A region, as its client gave it.
    struct Region {
        Client* client;
        PhBounds3 bounds;
        uint32_t value;
    };

    struct BoundsMirror final : ICoreUserRawBoundsReport {
        BoundsMirror(MirrorManager& owner, const Region& given);
        ~BoundsMirror();

        void onElementOverlapBegin(RawBoundsVolume&, Shape& shape) override;
        void onElementOverlapEnd(RawBoundsVolume&, Shape& shape) override;

        MirrorManager& manager;
        Region region;
        uint32_t references = 1;
        RawMeshRecord* rawMesh = nullptr;
        RawBoundsVolume volume;
    };

    struct DeferredBoundsReport {
        Region region;
        Shape* shape;
        bool begins;
        bool regionExists = true;
    };

    struct ShapeMirror {
        ShapeMirror(Shape& shape, Client& owner)
            : source(shape), client(owner), actor(shape.getActor(), owner.getScene()) {}

        Shape* getCopy() const { return actor.findCopyOf(source); }

        Shape& source;
        Client& client;
        ActorCopy actor;
        uint32_t references = 1;
    };

    using RegionKey = std::tuple<uintptr_t, float, float, float>;
    using RegionTable =
        std::multimap<RegionKey, BoundsMirror, std::less<>, PhStdAllocator<std::pair<const RegionKey, BoundsMirror>>>;

    static RegionKey keyOf(const Client& client, const PhBounds3& bounds);
    RegionTable::iterator findRegion(const Client& client, const PhBounds3& bounds);
    BoundsMirror& createRegion(const Region& region);
    void mirrorStatics(BoundsMirror& mirror);

    void flushReports();
    void handleBegin(const Region& region, Shape& shape);
    void handleEnd(const DeferredBoundsReport& report);
    ClientMirror& findOrCreateEntry(RbActor& actor, Client& client);
    void syncActorMirror(ActorMirror& mirror, bool looksAhead);
    void forEachCopyOf(const Shape& shape, FunctionRef<void(Shape&)> visit);
    void removeActorMirror(ActorMirror& mirror);
    ShapeMirror* findShapeMirrorRecord(const Client& client, const Shape& source);

    Scene& scene;
    RawMeshTable rawMeshes;
    PhArray<DeferredBoundsReport> reports;
    RegionTable regions;
    PhArray<std::unique_ptr<ActorMirror>> actorMirrors;
    std::list<ShapeMirror, PhStdAllocator<ShapeMirror>> shapeMirrors;
};

}  // namespace ph
