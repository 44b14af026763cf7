/*
 * Keeps a compartment's thread from waiting for locks outside its own scene. A read of a foreign
 * shape is redirected to that shape's copy in the compartment where there is one, and refused with
 * a report otherwise. The guard then locks the scene of whichever shape will answer.
 */
#include "physics/api/impl/compartments/CompartmentThread.h"

#include "physics/foundation/Report.h"
#include "physics/scene/Scene.h"
#include "physics/scene/compartments/MirrorManager.h"

namespace ph {
namespace {

const Shape* findCopyIn(const Scene& scene, const Shape& source) {
    const ActorMirror* mirror = source.getActor().getMirror();
    if (mirror == nullptr) return nullptr;
    for (const auto& entry : mirror->entries) {
        // The first entry for the scene decides, even if it has no copy of this shape.
        if (&entry->getCopy().getScene() == &scene) return entry->getCopy().findCopyOf(source);
    }
    return nullptr;
}

const Shape* findReadable(const Shape& asked, Operation operation) {
    if (CompartmentThread::mustAvoid(asked.getScene())) {
        if (const Shape* copy = findCopyIn(*CompartmentThread::current->scene, asked)) return copy;
    }
    // Outside a compartment's thread, or for its own scene, nothing is refused and the shape
    // itself answers.
    return CompartmentThread::refuses(asked.getScene(), operation) ? nullptr : &asked;
}

}  // namespace

bool CompartmentThread::mustAvoid(const Scene& wanted) {
    // Scenes with another owner are not avoided.
    return current != nullptr && current->scene != &wanted && current->scene->getOwner() == wanted.getOwner();
}

bool CompartmentThread::refuses(const Scene& wanted, Operation operation) {
    if (!mustAvoid(wanted)) return false;
    PhFoundationReport({PhErrorCode::kInvalidOperation, operation.where},
                       "PhysicsSDK: %s: A compartment's callback cannot reach outside it. Procedure call skipped to "
                       "avoid a deadlock!",
                       operation.name);
    return true;
}

ShapeReadGuard::ShapeReadGuard(const Shape& asked, Operation operation) : shape(findReadable(asked, operation)) {
    // This may be the copy's scene rather than the asked shape's; the destructor unlocks through
    // the same pointer.
    if (shape != nullptr) shape->getScene().lock();
}

ShapeReadGuard::~ShapeReadGuard() {
    if (shape != nullptr) shape->getScene().unlock();
}

}  // namespace ph
