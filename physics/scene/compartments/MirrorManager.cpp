/*
 * Turns overlaps between the main scene's shapes and the clients' regions into copies in the
 * clients' scenes. The volume of a region reports to its BoundsMirror, which only queues. The next
 * beginStep empties the queue into the entries of each ActorMirror, then drops expired entries and
 * brings the others up to date. After the step, transferVelocities carries velocities back to the
 * sources. Copies requested shape by shape live in a list of their own with their own reference
 * counts, apart from the regions.
 */
#include "physics/scene/compartments/MirrorManager.h"

#include "physics/foundation/containers/SwapRemove.h"
#include "physics/scene/Scene.h"
#include "physics/scene/compartments/MirrorRules.h"

namespace ph {
namespace {

/// Such a client hears of every shape that enters or leaves a region, and does the counting itself.
bool tracksRegions(const ICoreMirrorManagerClient& client) {
    // For these clients the reports leave the shape count of an entry alone; it moves only through
    // changeShapeCounts.
    return client.getScene().getSceneMode() == SceneMode::kCpuFluid;
}

// Null both when nobody mirrors the actor and when only other clients do.
ClientMirror* findEntry(const Shape& shape, const ICoreMirrorManagerClient& client) {
    const ActorMirror* mirror = shape.getActor().getMirror();
    return mirror != nullptr ? mirror->findEntry(client) : nullptr;
}

}  // namespace

// Clients are compared by address. The entry stays where it is when the array grows, because the
// array holds pointers.
ClientMirror* ActorMirror::findEntry(const ICoreMirrorManagerClient& client) const {
    const auto found = std::ranges::find_if(entries, [&](const auto& entry) { return &entry->getClient() == &client; });
    return found != entries.end() ? found->get() : nullptr;
}

MirrorManager::MirrorManager(Scene& mainScene) : scene(mainScene), rawMeshes(mainScene) {
    scene.setMirrorHook(this);
}

// The copies go while the hook is still installed and all members are still alive.
MirrorManager::~MirrorManager() {
    releaseAll();
    scene.setMirrorHook(nullptr);
}

void MirrorManager::releaseAll() {
    const std::lock_guard lock(scene);
    // Regions go first: emptying their volumes can queue further reports, which the next line then
    // discards together with the older ones.
    regions.clear();
    reports.clear();
    while (!actorMirrors.empty()) removeActorMirror(*actorMirrors.back());
    // These go whatever their reference counts are.
    shapeMirrors.clear();
}

// Regions.

MirrorManager::BoundsMirror::BoundsMirror(MirrorManager& owner, const Region& given)
    : manager(owner), region(given), volume(owner.scene, RawBoundsVolume::Interest::kAllShapes, this) {}

// Runs for the last removeBounds and for releaseAll. The raw mesh is given back last, and its
// record may stay in the table for reuse.
MirrorManager::BoundsMirror::~BoundsMirror() {
    // Under releaseAll the count may still be above zero. Zero marks the reports that the next
    // line causes as coming from a region that is going away.
    references = 0;
    volume.setBounds({});
    if (rawMesh != nullptr) manager.rawMeshes.release(*rawMesh);
}

void MirrorManager::BoundsMirror::onElementOverlapBegin(RawBoundsVolume&, Shape& shape) {
    // The region is copied into the report, so the report can still be handled once the region has
    // been erased. The shape is only pointed at, which is why onShapeReleased empties the queue.
    manager.reports.push_back({.region = region, .shape = &shape, .begins = true});
}

void MirrorManager::BoundsMirror::onElementOverlapEnd(RawBoundsVolume&, Shape& shape) {
    manager.reports.push_back({.region = region, .shape = &shape, .begins = false, .regionExists = references != 0});
}

// The upper corner and the value are not part of the key: boxes from (0,0,0) to (1,1,1) and from
// (0,0,0) to (2,2,2) share one key for the same client.
MirrorManager::RegionKey MirrorManager::keyOf(const Client& client, const PhBounds3& bounds) {
    return {reinterpret_cast<uintptr_t>(&client), bounds.min.x, bounds.min.y, bounds.min.z};
}

// A multimap keeps equal keys in the order of insertion, so the element before the end of the
// range is the newest. An empty range must be caught first, or the step back would land on a
// region with another key.
MirrorManager::RegionTable::iterator MirrorManager::findRegion(const Client& client, const PhBounds3& bounds) {
    const auto [first, last] = regions.equal_range(keyOf(client, bounds));
    return first != last ? std::prev(last) : regions.end();
}

MirrorManager::BoundsMirror& MirrorManager::createRegion(const Region& region) {
    // Built in place, since the volume holds the address of its BoundsMirror, and the nodes of a
    // multimap do not move. The volume has no bounds yet; the caller decides when it gets them.
    const auto made =
        regions.emplace(std::piecewise_construct, std::tuple<RegionKey>(keyOf(*region.client, region.bounds)),
                        std::forward_as_tuple(*this, region));
    mirrorStatics(made->second);
    return made->second;
}

/// A scene of rigid bodies learns of static shapes as it does of all others, from the region's volume.
void MirrorManager::mirrorStatics(BoundsMirror& mirror) {
    const Region region = mirror.region;
    Client& client = *region.client;
    if (tracksRegions(client)) {
        for (Shape* shape : findStaticShapes(scene, region.bounds, client.getGroupsMask())) {
            // Static shapes of other types are passed over here and are left to the reports of the
            // volume.
            if (!isMeshOrHeightField(*shape)) continue;
            // The entry is created on the spot, not at the next beginStep. There may still be no
            // copy of this very shape, in which case the client hears nothing.
            Shape* copy = findOrCreateEntry(shape->getActor(), client).getCopy().findCopyOf(*shape);
            if (copy != nullptr) client.onShapeEnter(*copy, region.value);
        }
    } else if (client.getScene().getSceneMode() != SceneMode::kRigidBody) {
        mirror.rawMesh = rawMeshes.mirrorRegionMesh(client, region.bounds);
        // There is no record when the region has no triangles, and a record can lack a mesh when
        // the client made none.
        if (mirror.rawMesh && mirror.rawMesh->mesh) client.addRegionMesh(*mirror.rawMesh->mesh, region.bounds);
    }
}

// Creates a region each time, even if one with the same key exists. Its static shapes are handled
// before the volume gets its bounds.
void MirrorManager::addBounds(Client& client, const PhBounds3& bounds, uint32_t value) {
    const std::lock_guard lock(scene);
    createRegion({&client, bounds, value}).volume.setBounds(bounds);
}

void MirrorManager::addBoundsLocked(Client& client, const PhBounds3& bounds, uint32_t value) {
    const std::lock_guard lock(scene);
    const auto found = findRegion(client, bounds);
    if (found == regions.end()) {
        createRegion({&client, bounds, value});
        return;
    }
    BoundsMirror& mirror = found->second;
    // The existing region keeps its bounds and its raw mesh. Only the count and the value change,
    // and each such call needs a removeBounds of its own.
    ++mirror.references;
    mirror.region.value = value;
    // A client that tracks regions hears of the static meshes and height fields again, this time
    // with the new value.
    if (tracksRegions(client)) mirrorStatics(mirror);
}

// The second half of addBoundsLocked. The argument only serves to find the region; the volume gets
// the bounds that were stored with it. Nothing happens if the region has been removed in between.
void MirrorManager::registerBoundsVolume(Client& client, const PhBounds3& bounds) {
    const std::lock_guard lock(scene);
    const auto found = findRegion(client, bounds);
    if (found != regions.end()) found->second.volume.setBounds(found->second.region.bounds);
}

void MirrorManager::removeBounds(Client& client, const PhBounds3& bounds) {
    const std::lock_guard lock(scene);
    const auto found = findRegion(client, bounds);
    // Erasing runs the destructor, which can queue the ends of overlaps for the next flush.
    // Unknown regions are ignored.
    if (found != regions.end() && --found->second.references == 0) regions.erase(found);
}

// The copies of the actors in the regions.

void MirrorManager::beginStep(bool clientsLookAhead) {
    const std::lock_guard lock(scene);
    // Must come before the sync, so that the counts are current when entries are asked whether
    // they have expired.
    flushReports();
    // Backwards, because removing a mirror moves the last one into its place. With five mirrors,
    // removing number 2 moves number 4 there, which has already been synced.
    for (size_t i = actorMirrors.size(); i-- > 0;) syncActorMirror(*actorMirrors[i], clientsLookAhead);
    for (ShapeMirror& mirror : shapeMirrors)
        mirror.actor.followSource(clientsLookAhead ? mirror.client.getLookAheadTime() : 0, false);
}

void MirrorManager::flushReports() {
    // A client that removes a region when it is told of a shape adds to the queue.
    for (size_t i = 0; i < reports.size(); ++i) {
        // A copy, since a client's callback can make the array grow and move its elements. The
        // size is read again in each round, so reports added meanwhile are handled too.
        const DeferredBoundsReport report = reports[i];
        if (report.begins) {
            handleBegin(report.region, *report.shape);
        } else {
            handleEnd(report);
        }
    }
    reports.clear();
}

// Each begin maps pages that the matching handleEnd unmaps with the same bounds.
void MirrorManager::handleBegin(const Region& region, Shape& shape) {
    Client& client = *region.client;
    ClientMirror& entry = findOrCreateEntry(shape.getActor(), client);
    entry.mapMeshPages(region.bounds, true);
    if (!tracksRegions(client)) return entry.changeShapeCount(1);
    if (Shape* copy = entry.getCopy().findCopyOf(shape)) client.onShapeEnter(*copy, region.value);
}

void MirrorManager::handleEnd(const DeferredBoundsReport& report) {
    Client& client = *report.region.client;
    ClientMirror* entry = findEntry(*report.shape, client);
    // The entry may have expired or gone with its actor before the report was handled. Unlike a
    // begin, an end never creates one.
    if (entry == nullptr) return;
    entry->mapMeshPages(report.region.bounds, false);
    if (!tracksRegions(client)) return entry->changeShapeCount(-1);
    Shape* copy = entry->getCopy().findCopyOf(*report.shape);
    // A client that has removed the region is not told that the shapes in it leave.
    if (copy != nullptr && report.regionExists) client.onShapeLeave(*copy, report.region.value);
}

ClientMirror& MirrorManager::findOrCreateEntry(RbActor& actor, Client& client) {
    if (actor.getMirror() == nullptr) {
        actor.setMirror(actorMirrors.emplace_back(std::make_unique<ActorMirror>(actor)).get());
        // Lets removeActorMirror find the slot without a search, so it must always match the
        // position in the list.
        actor.getMirror()->index = static_cast<uint32_t>(actorMirrors.size() - 1);
    }
    ActorMirror& mirror = *actor.getMirror();
    if (ClientMirror* entry = mirror.findEntry(client)) return *entry;
    ClientMirror& entry = *mirror.entries.emplace_back(std::make_unique<ClientMirror>(actor, client, rawMeshes));
    // Filled at once, because callers look for the copy of a shape right after this returns.
    entry.updateShapes();
    return entry;
}

void MirrorManager::syncActorMirror(ActorMirror& mirror, bool looksAhead) {
    std::erase_if(mirror.entries, [](const auto& entry) { return entry->hasExpired(); });
    // The mirror is destroyed by this call and must not be touched afterwards.
    if (mirror.entries.empty()) return removeActorMirror(mirror);

    // Taken once for all clients, so each entry has to act on the same bits in this pass.
    const MirrorChanges changes = mirror.source.takeChangeBits();
    for (const auto& entry : mirror.entries) {
        ActorCopy& copy = entry->getCopy();
        if (changes.has(MirrorChange::kActor)) copy.updateActor();
        if (changes.has(MirrorChange::kShapes)) entry->updateShapes();
        if (changes.has(MirrorChange::kPairFiltering) && copy.getActor())
            copy.getActor()->resetUserActorPairFiltering();
        copy.followSource(looksAhead ? entry->getClient().getLookAheadTime() : 0, changes.has(MirrorChange::kPlace));
    }
}

void MirrorManager::removeActorMirror(ActorMirror& mirror) {
    const uint32_t index = mirror.index;
    mirror.source.setMirror(nullptr);
    // The last mirror takes over the freed index before it is moved. With four mirrors, removing
    // number 1 gives the last one index 1 and leaves three. If the mirror is itself the last, this
    // changes nothing.
    actorMirrors.back()->index = index;
    swapRemoveAt(actorMirrors, index);
}

// The two spans run in parallel, so there must be a delta for each source. Shapes without an entry
// for this client are skipped.
void MirrorManager::changeShapeCounts(Client& client, std::span<Shape* const> sources,
                                      std::span<const int32_t> deltas) {
    const std::lock_guard lock(scene);
    for (size_t i = 0; i < sources.size(); ++i) {
        if (ClientMirror* entry = findEntry(*sources[i], client)) entry->changeShapeCount(deltas[i]);
    }
}

void MirrorManager::transferVelocities() {
    const std::lock_guard lock(scene);
    for (const auto& mirror : actorMirrors) {
        for (const auto& entry : mirror->entries)
            entry->getCopy().handBackVelocity(entry->getClient().getTransferFraction());
    }
    // Requested copies hand back the whole velocity; the client's fraction applies only to copies
    // made through regions.
    for (ShapeMirror& mirror : shapeMirrors) mirror.actor.handBackVelocity(1);
}

void MirrorManager::onShapeReleased(Shape& shape) {
    const std::lock_guard lock(scene);
    // No report may outlast its shape.
    flushReports();
    if (const ActorMirror* mirror = shape.getActor().getMirror()) {
        for (const auto& entry : mirror->entries) entry->onShapeReleased(shape);
    }
    // Requested copies go with their source, however many references are left.
    shapeMirrors.remove_if([&](const ShapeMirror& mirror) { return &mirror.source == &shape; });
}

void MirrorManager::onActorReleased(RbActor& actor) {
    const std::lock_guard lock(scene);
    if (actor.getMirror() != nullptr) removeActorMirror(*actor.getMirror());
}

void MirrorManager::onMeshChanged(const Shape& shape) {
    forEachCopyOf(shape, [](Shape& copy) { copy.onMeshChanged(); });
}

void MirrorManager::onSkeletonChanged(const Shape& shape) {
    forEachCopyOf(shape, [](Shape& copy) { ActorCopy::updateSkeleton(copy); });
}

// Visits the copies made through regions as well as the requested ones. The main scene is locked
// before the client's scene, and the latter only for the visit to each copy.
void MirrorManager::forEachCopyOf(const Shape& shape, FunctionRef<void(Shape&)> visit) {
    const std::lock_guard lock(scene);
    const auto tell = [&](const ActorCopy& actor) {
        const std::lock_guard clientLock(actor.getScene());
        if (Shape* copy = actor.findCopyOf(shape)) visit(*copy);
    };
    if (const ActorMirror* mirror = shape.getActor().getMirror()) {
        for (const auto& entry : mirror->entries) tell(entry->getCopy());
    }
    for (const ShapeMirror& mirror : shapeMirrors) tell(mirror.actor);
}

// The copies that clients ask for.

MirrorManager::ShapeMirror* MirrorManager::findShapeMirrorRecord(const Client& client, const Shape& source) {
    // Compared by scene, not by client: two clients with the same scene share one copy and its
    // count.
    const auto found = std::ranges::find_if(shapeMirrors, [&](const ShapeMirror& mirror) {
        return &mirror.source == &source && &mirror.actor.getScene() == &client.getScene();
    });
    return found != shapeMirrors.end() ? &*found : nullptr;
}

Shape* MirrorManager::acquireShapeMirror(Client& client, Shape& source) {
    const std::lock_guard lock(scene);
    if (ShapeMirror* mirror = findShapeMirrorRecord(client, source)) {
        ++mirror->references;
        return mirror->getCopy();
    }
    const std::optional<CoreGeometry> geometry = describeGeometry(source);
    const bool takesMesh = source.getType() == PhShapeType::kTriangleMesh && tracksRegions(client);
    // Wheels have no geometry, height fields are always refused, and triangle meshes are taken
    // only for a kCpuFluid scene.
    if (!geometry || (isMeshOrHeightField(source) && !takesMesh)) return nullptr;

    // The record is listed before the copy is made and taken out again if that fails, so each
    // listed record starts with a copy and one reference.
    Shape* copy = shapeMirrors.emplace_back(source, client).actor.addCopyOf(source, *geometry);
    if (copy == nullptr) shapeMirrors.pop_back();
    return copy;
}

Shape* MirrorManager::findShapeMirror(Client& client, const Shape& source) {
    const std::lock_guard lock(scene);
    const ShapeMirror* mirror = findShapeMirrorRecord(client, source);
    return mirror != nullptr ? mirror->getCopy() : nullptr;
}

void MirrorManager::releaseShapeMirror(const Shape* copy) {
    const std::lock_guard lock(scene);
    // The copy is looked up among the records and never dereferenced, so one that already went
    // with its source is simply not found.
    const auto found = std::ranges::find(shapeMirrors, copy, &ShapeMirror::getCopy);
    if (found != shapeMirrors.end() && --found->references == 0) shapeMirrors.erase(found);
}

bool MirrorManager::createStaticMesh(Client& client, const PhBounds3& bounds) {
    const std::lock_guard lock(scene);
    return rawMeshes.createStaticMesh(client, bounds);
}

bool MirrorManager::releasePendingMeshes(Client& client) {
    const std::lock_guard lock(scene);
    return rawMeshes.releasePendingMeshes(client);
}

}  // namespace ph
