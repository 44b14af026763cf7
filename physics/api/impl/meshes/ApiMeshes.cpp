/*
 * Implements the public cooked meshes as a locked layer over their core meshes. Calls that change
 * mesh data, or hand out the core mesh to the user, first take the SDK write lock and fail or do
 * nothing without it. The four array getters share `getArray` and each return one field of its
 * view.
 */
#include "physics/api/impl/meshes/ApiMeshes.h"

#include "physics/api/impl/ApiPhysicsSDK.h"
#include "physics/api/impl/SDKWriteLockGuard.h"

namespace ph {

// A non-zero `submeshIndex` is only warned about and still goes to the core mesh.
template <class Public, class Core>
PhInternalArrayView ApiCookedMesh<Public, Core>::getArray(Operation operation, uint32_t submeshIndex,
                                                          PhInternalArray array) const {
    if (submeshIndex != 0) {
        PhFoundationReport({PhErrorCode::kWarning, operation.where},
                           "%s::%s: submeshIndex parameter is not used and should be left 0", name, operation.name);
    }
    return core->getInternalArray(submeshIndex, array);
}

template <class Public, class Core>
uint32_t ApiCookedMesh<Public, Core>::getCount(uint32_t submeshIndex, PhInternalArray array) const {
    return getArray("getCount", submeshIndex, array).count;
}

template <class Public, class Core>
PhInternalFormat ApiCookedMesh<Public, Core>::getFormat(uint32_t submeshIndex, PhInternalArray array) const {
    return getArray("getFormat", submeshIndex, array).format;
}

template <class Public, class Core>
const void* ApiCookedMesh<Public, Core>::getBase(uint32_t submeshIndex, PhInternalArray array) const {
    return getArray("getBase", submeshIndex, array).base;
}

template <class Public, class Core>
uint32_t ApiCookedMesh<Public, Core>::getStride(uint32_t submeshIndex, PhInternalArray array) const {
    return getArray("getStride", submeshIndex, array).stride;
}

template <class Public, class Core>
bool ApiCookedMesh<Public, Core>::load(PhStream& stream) {
    const SDKWriteLockGuard guard(sdk, "load");
    if (!guard || !core->load(stream)) return false;
    // Reached only after a successful load, with the lock still held while the shapes are
    // refreshed.
    refreshShapes();
    return true;
}

template <class Public, class Core>
Core* ApiCookedMesh<Public, Core>::getInternal() {
    return SDKWriteLockGuard(sdk, "getInternal") ? core.get() : nullptr;
}

// The member templates are defined in this source, so a new kind of mesh needs its own
// instantiation here to link.
template class ApiCookedMesh<PhConvexMesh, ConvexMesh>;
template class ApiCookedMesh<PhTriangleMesh, TriangleMesh>;

void ApiTriangleMesh::releaseMeshData() {
    const SDKWriteLockGuard guard(sdk, "releaseMeshData");
    if (!guard) return;
    // Shapes read the triangles of the core mesh, so the data may go only when nothing uses the
    // mesh.
    if (getUseCount() != 0) {
        return PhFoundationReport(PhErrorCode::kInvalidOperation,
                                  "PhTriangleMesh::releaseMeshData: instances of this mesh still exist!");
    }
    core->releaseMeshData();
}

// An index past the end gives default bounds: with three pages, 2 is the last index that reads the
// array.
PhBounds3 ApiTriangleMesh::getPageBounds(uint32_t page) const {
    return page < getPageCount() ? core->pages[page].bounds : PhBounds3();
}

bool ApiTriangleMesh::loadPMap(const PhPMap& pmap) {
    const SDKWriteLockGuard guard(sdk, "loadPMap");
    return guard && core->loadPMap(pmap);
}

}  // namespace ph
