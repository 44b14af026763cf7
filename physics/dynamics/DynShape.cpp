#include "physics/dynamics/DynShape.h"

#include "physics/dynamics/context/DynRegistry.h"

namespace ph {
namespace {

SimShape* findShape(DynHandle handle, const char* caller) {
    return DynLookup<SimShape>(handle, caller, [](SimContext& c, uint32_t index) { return c.shapes.lookup(index); });
}

}  // namespace

DynHandle DynShapeCreate(DynHandle handle, const DynShapeDesc& desc) {
    SimContext* context = DynContextLookup(handle, __func__);
    if (!context) return kDynNoHandle;
    const bool isKnownKind = LowSelectContactMethod(desc.geometry.type, desc.geometry.type).method != nullptr;
    if (!isKnownKind) {
        SimReportUnimplemented(__func__, "Shape type not Implemented");
        return kDynNoHandle;
    }
    SimShape* shape = context->shapes.allocate(context->changes);
    if (!shape) return kDynNoHandle;
    shape->init(desc);
    return shape->getHandle();
}

DynHandle DynShapeCreate(DynHandle handle, const DynBodyShapeDesc& desc) {
    SimContext* context = DynContextLookup(handle, __func__);
    SimShape* shape = context ? findShape(desc.shape, __func__) : nullptr;
    if (!shape || !DynCheckSameContext(handle, desc.shape, __func__)) return kDynNoHandle;
    SimBodyAtom* atom = DynAtomSidesLookup(handle, desc.atom, kDynNoHandle, __func__).atom0;
    if (!atom && desc.atom != kDynNoHandle) return kDynNoHandle;

    SimBodyShape* bodyShape = context->bodyShapes.allocate(context->changes);
    if (!bodyShape) return kDynNoHandle;
    bodyShape->init(atom, *shape, desc.localPose);
    return bodyShape->getHandle();
}

void DynShapeDestroy(DynHandle handle) {
    if (DynHandleType(handle) != DynObjectType::kBodyShape) {
        if (SimShape* shape = findShape(handle, __func__)) DynContextOfHandle(handle)->shapes.free(*shape);
    } else if (SimBodyShape* bodyShape = DynBodyShapeLookup(handle, __func__)) {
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
        default: SimReportWrongHandleType(__func__);
    }
}

void DynShapeSetVec(DynHandle handle, DynShapeVec property, const PhVec3& value) {
    if (property != DynShapeVec::kHalfExtents) return SimReportWrongHandleType(__func__);
    if (SimShape* shape = findShape(handle, __func__)) shape->editGeometry().halfExtents = value;
}

void DynShapeSetInt(DynHandle handle, DynShapeInt property, uint32_t value) {
    SimShape* shape = findShape(handle, __func__);
    if (!shape) return;
    switch (property) {
        case DynShapeInt::kMeshFlag: shape->editSurface().meshFlag = value != 0; break;
        default: SimReportWrongHandleType(__func__);
    }
}

void DynShapeSetMesh(DynHandle handle, const LowGeometry& mesh) {
    if (SimShape* shape = findShape(handle, __func__)) shape->editGeometry() = mesh;
}

void DynBodyShapeSetPose(DynHandle handle, const PhPose& localPose) {
    if (SimBodyShape* bodyShape = DynBodyShapeLookup(handle, __func__)) bodyShape->setLocalPose(localPose);
}

}  // namespace ph
