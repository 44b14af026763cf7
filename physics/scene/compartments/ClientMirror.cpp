/*
 * Decides which shapes of one actor a client gets, and in what form. updateShapes visits the
 * source's shapes and either brings each one up to date or drops it: shapes that can be described
 * as geometry go through the ActorCopy, while moving meshes in device scenes use shared records
 * from the RawMeshTable. A separate count of overlaps with the client's regions tells through
 * hasExpired when the whole mirror is no longer needed.
 */
#include "physics/scene/compartments/ClientMirror.h"

#include "physics/foundation/Report.h"
#include "physics/scene/Scene.h"
#include "physics/scene/compartments/MirrorRules.h"
#include "physics/scene/meshes/TriangleMeshShape.h"

namespace ph {

ClientMirror::~ClientMirror() {
    // Each entry holds one use of its record, which has to be given back here.
    for (const ShapeMesh& used : rawMeshes) rawMeshTable.release(*used.record);
    if (copy.getActor() == nullptr || getMode() != SceneMode::kCpuCloth) return;
    // The client must let go of the shapes while they still exist; the `copy` member releases the
    // actor only after this body has run.
    for (const auto& shape : copy.getActor()->getShapes()) client.removeRegionShape(*shape);
}

SceneMode ClientMirror::getMode() const {
    return copy.getScene().getSceneMode();
}

/// A scene of rigid bodies filters its pairs itself.
bool ClientMirror::maySeeActor() const {
    const RbActor& actor = copy.getSource();
    const auto passes = [this](const auto& shape) { return passesGroupFilters(*shape, client); };
    // Outside a scene of rigid bodies, a single shape that fails the group filters hides the whole
    // actor.
    return !actor.isBeingReleased() &&
           (getMode() == SceneMode::kRigidBody || std::ranges::all_of(actor.getShapes(), passes));
}

void ClientMirror::updateShapes() {
    const bool seesActor = maySeeActor();
    for (const auto& source : copy.getSource().getShapes()) {
        if (seesActor && !source->isReleased() && passesCompartmentFilter(*source, copy.getScene())) {
            updateShape(*source);
        } else {
            // Does nothing for a shape that has neither a copy nor a mesh, so it needs no check
            // first.
            dropShape(*source);
        }
    }
}

void ClientMirror::updateShape(Shape& source) {
    const std::optional<CoreGeometry> geometry = describeCopy(source, getMode());
    if (!geometry) return addRawMesh(source);

    // A copy that can take the new geometry keeps its identity, and the client is not told.
    // Otherwise it is dropped and made anew, and onMirrorCreated announces the replacement.
    if (Shape* existing = copy.findCopyOf(source); existing && ActorCopy::updateShape(*existing, *geometry)) return;
    dropShape(source);
    Shape* made = copy.addCopyOf(source, *geometry);
    // A null result means that no copy could be made. As findCopyOf then finds none, the next
    // updateShapes tries again.
    if (made != nullptr && getMode() != SceneMode::kCpuFluid) client.onMirrorCreated(*made);
}

/// Static triangles come with the regions instead.
void ClientMirror::addRawMesh(const Shape& source) {
    const bool onDevice = getMode() == SceneMode::kDeviceFluid || getMode() == SceneMode::kDeviceCloth;
    if (!onDevice || source.getBody() == nullptr || !isMeshOrHeightField(source)) return;
    // updateShapes comes here on each call, and a second entry would take the record twice for the
    // same shape.
    if (std::ranges::find(rawMeshes, &source, &ShapeMesh::source) != rawMeshes.end()) return;

    RawMeshRecord& record = rawMeshTable.shapeToRawMesh(client, source);
    rawMeshes.push_back({&source, &record});
    if (record.mesh != nullptr) client.addShapeMesh(*record.mesh, source);
}

void ClientMirror::dropShape(const Shape& source) {
    if (Shape* shape = copy.findCopyOf(source)) {
        if (getMode() == SceneMode::kCpuCloth) client.removeRegionShape(*shape);
        shape->release();
    }
    if (const auto used = std::ranges::find(rawMeshes, &source, &ShapeMesh::source); used != rawMeshes.end()) {
        rawMeshTable.release(*used->record);
        rawMeshes.erase(used);
    }
}

void ClientMirror::onShapeReleased(Shape& source) {
    if (getMode() == SceneMode::kCpuCloth) client.removeRegionShape(source);
    dropShape(source);
}

void ClientMirror::mapMeshPages(const PhBounds3& region, bool mapped) {
    const RbActor* actor = copy.getActor();
    if (actor == nullptr || !actor->isStatic() || !copy.getScene().isRestricted()) return;
    for (const auto& shape : actor->getShapes()) {
        if (shape->getType() != PhShapeType::kTriangleMesh) continue;
        auto& mesh = static_cast<TriangleMeshShape&>(*shape);
        // A static actor has no body pose, so the local pose of its shape is its place in the
        // world. Its inverse brings the region into the mesh's frame, where the page bounds are.
        const PhBounds3 localRegion = region.transformed(mesh.getLocalPose().inverse().toMatrix());
        const auto& pages = mesh.getCoreMesh().pages;
        // Counts down from the last page to 0; testing before the decrement keeps the unsigned
        // index from wrapping, also when there are no pages.
        for (auto page = static_cast<uint32_t>(pages.size()); page-- > 0;) {
            if (!pages[page].bounds.intersects(localRegion)) continue;
            if (!mapped) {
                mesh.getPages().unmapPageInstance(page);
            } else if (!mesh.getPages().mapPageInstance(page)) {
                PhFoundationReport(PhErrorCode::kWarning, "Warning: error mapping mesh page to hardware!\n");
            }
        }
    }
}

void ClientMirror::changeShapeCount(int32_t delta) {
    shapeCount += delta;
    // An overlap that comes and goes between two checks still restarts the wait in hasExpired.
    if (delta > 0) wasUnused = false;
}

bool ClientMirror::hasExpired() {
    const bool isUnused = shapeCount <= 0;
    // With the count at 0, the first call returns false and remembers it, and the second returns
    // true. A positive count at either call starts the wait over.
    return std::exchange(wasUnused, isUnused) && isUnused;
}

}  // namespace ph
