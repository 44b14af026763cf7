/*
 * Creates, edits and releases shapes and body shapes, which live in two separate pools of a
 * context. Creation checks its input, takes an object from the pool, initialises it and returns
 * its handle, or `kDynNoHandle` on failure. Edits look the object up and change it through its
 * `edit` accessors. A property that does not suit the shape is mostly reported as a wrong handle
 * type.
 */
#include "physics/dynamics/DynShape.h"

#include "physics/collision/heightfield/LowHeightField.h"
#include "physics/dynamics/context/DynRegistry.h"

namespace ph {
namespace {

SimShape* findShape(DynHandle handle, const char* caller) {
    return DynLookup<SimShape>(handle, caller, [](SimContext& c, uint32_t index) { return c.shapes.lookup(index); });
}

/// False when the shape is no height field or that has no such property.
bool setHeightFieldFloat(SimShape& shape, DynShapeFloat property, float value) {
    // Comes first, so that the height-field accessors below are reached only by a shape that is
    // one.
    if (!shape.isHeightField()) return false;
    switch (property) {
        case DynShapeFloat::kRowScale: shape.editHeightField().setRowScale(value); return true;
        case DynShapeFloat::kColumnScale: shape.editHeightField().setColumnScale(value); return true;
        case DynShapeFloat::kHeightScale: shape.editHeightField().setHeightScale(value); return true;
        case DynShapeFloat::kVerticalExtent: shape.editHeightField().setVerticalExtent(value); return true;
        case DynShapeFloat::kThickness: shape.editHeightField().setThickness(value); return true;
        case DynShapeFloat::kConvexEdgeThreshold:
            shape.editHeightFieldSurface().setConvexEdgeThreshold(value);
            return true;
        default: return false;
    }
}

// The counterpart of `setHeightFieldFloat`: false tells the caller to report, whether the kind of
// shape or the property was wrong.
bool setHeightFieldInt(SimShape& shape, DynShapeInt property, uint32_t value) {
    if (!shape.isHeightField()) return false;
    switch (property) {
        case DynShapeInt::kRows: shape.editHeightField().setNbRows(value); return true;
        case DynShapeInt::kColumns: shape.editHeightField().setNbColumns(value); return true;
        case DynShapeInt::kSampleStride: shape.editHeightField().setSampleStride(value); return true;
        case DynShapeInt::kHeightFieldFlags:
            shape.editHeightField().setFlags(PhFlags<LowHeightFieldFlag>::fromBits(value));
            return true;
        case DynShapeInt::kHoleMaterial:
            // Only the low 16 bits are kept: 65537 becomes material 1.
            shape.editHeightFieldSurface().setHoleMaterial(static_cast<uint16_t>(value));
            return true;
        default: return false;
    }
}

}  // namespace

DynHandle DynShapeCreate(DynHandle handle, const DynShapeDesc& desc) {
    SimContext* context = DynContextLookup(handle, __func__);
    if (!context) return kDynNoHandle;
    // A type counts as known if there is a contact method for two shapes of that same type.
    const bool isKnownKind = LowSelectContactMethod(desc.geometry.type, desc.geometry.type).method != nullptr;
    if (!isKnownKind) {
        SimReportUnimplemented(__func__, "Shape type not Implemented");
        return kDynNoHandle;
    }
    // The shape is initialised in its pool slot, so a failed `init` has to give the slot back or
    // it would stay taken.
    SimShape* shape = context->shapes.allocate(context->changes);
    if (!shape) return kDynNoHandle;
    if (shape->init(desc)) return shape->getHandle();
    context->shapes.free(*shape);
    return kDynNoHandle;
}

DynHandle DynShapeCreate(DynHandle handle, const DynBodyShapeDesc& desc) {
    SimContext* context = DynContextLookup(handle, __func__);
    SimShape* shape = context ? findShape(desc.shape, __func__) : nullptr;
    // `findShape` follows the context slot in the shape's own handle, which may name another
    // context than the one given.
    if (!shape || !DynCheckSameContext(handle, desc.shape, __func__)) return kDynNoHandle;
    SimBodyAtom* atom = DynAtomSidesLookup(handle, desc.atom, kDynNoHandle, __func__).atom0;
    // A null atom is fine for static geometry, where no handle was given. With a handle it means
    // that the lookup failed.
    if (!atom && desc.atom != kDynNoHandle) return kDynNoHandle;

    // Allocated after the last test that can refuse the input, so no path below has to free it.
    SimBodyShape* bodyShape = context->bodyShapes.allocate(context->changes);
    if (!bodyShape) return kDynNoHandle;
    bodyShape->init(atom, *shape, desc.localPose);
    return bodyShape->getHandle();
}

void DynShapeDestroy(DynHandle handle) {
    // Any type other than a body shape goes to `findShape`, which thereby also reports handles
    // that are neither kind.
    if (DynHandleType(handle) != DynObjectType::kBodyShape) {
        if (SimShape* shape = findShape(handle, __func__)) {
            // The shape lets go of what it holds before its slot is freed, as the slot may then be
            // given to another shape.
            shape->release();
            DynContextOfHandle(handle)->shapes.free(*shape);
        }
    } else if (SimBodyShape* bodyShape = DynBodyShapeLookup(handle, __func__)) {
        // Must happen while the body shape still owns its slot.
        bodyShape->detachVolumes();
        DynContextOfHandle(handle)->bodyShapes.free(*bodyShape);
    }
}

void DynShapeSetFloat(DynHandle handle, DynShapeFloat property, float value) {
    SimShape* shape = findShape(handle, __func__);
    if (!shape) return;
    switch (property) {
        case DynShapeFloat::kRadius: shape->editGeometry().radius = value; break;
        case DynShapeFloat::kHalfHeight: shape->editGeometry().halfHeight = value; break;
        default:
            // Radius and half height are plain geometry fields. Whatever else comes is tried as a
            // height-field property, and reported if that answers false.
            if (!setHeightFieldFloat(*shape, property, value)) SimReportWrongHandleType(__func__);
    }
}

void DynShapeSetVec(DynHandle handle, DynShapeVec property, const PhVec3& value) {
    // Half extents are the only vector property, so others are reported before the handle is even
    // looked up.
    if (property != DynShapeVec::kHalfExtents) return SimReportWrongHandleType(__func__);
    if (SimShape* shape = findShape(handle, __func__)) shape->editGeometry().halfExtents = value;
}

void DynShapeSetInt(DynHandle handle, DynShapeInt property, uint32_t value) {
    SimShape* shape = findShape(handle, __func__);
    if (!shape) return;
    switch (property) {
        // Any value but 0 sets the flag.
        case DynShapeInt::kMeshFlag: shape->editSurface().meshFlag = value != 0; break;
        default:
            if (!setHeightFieldInt(*shape, property, value)) SimReportWrongHandleType(__func__);
    }
}

void DynShapeSetMesh(DynHandle handle, const LowGeometry& mesh) {
    // Overwrites the whole geometry, its type included, which is why the caller must pass a mesh
    // of the same kind.
    if (SimShape* shape = findShape(handle, __func__)) shape->editGeometry() = mesh;
}

void DynShapeSetHeightGrid(DynHandle handle, const HeightField& field) {
    SimShape* shape = findShape(handle, __func__);
    if (!shape) return;
    // Another kind of shape has no grid to replace, so it is reported and left as it was.
    if (!shape->isHeightField()) return SimReportWrongHandleType(__func__);
    shape->editHeightField().setGrid(field);
}

void DynBodyShapeSetPose(DynHandle handle, const PhPose& localPose, DynShift shift) {
    if (SimBodyShape* bodyShape = DynBodyShapeLookup(handle, __func__)) bodyShape->setLocalPose(localPose, shift);
}

}  // namespace ph
