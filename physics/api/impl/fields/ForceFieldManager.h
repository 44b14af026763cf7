#pragma once

#include "physics/api/fields/PhForceField.h"
#include "physics/api/impl/ObjectList.h"
#include "physics/api/impl/fields/ForceFieldScaleTable.h"
#include "physics/api/impl/fields/KernelCopyTable.h"

namespace ph {

class ApiForceField;
class ApiForceFieldLinearKernel;
class ApiForceFieldShapeGroup;
class ApiScene;
class DebugGeometryBuffer;
class Scene;

/// The force fields of a public scene, with their kernels and shape groups. Its caller holds the write lock.
class ForceFieldManager {
public:
    explicit ForceFieldManager(ApiScene& owner);
    ~ForceFieldManager();

    /// The fields act on the bodies of every core scene added here. It must outlive the manager.
    void addCoreScene(Scene& coreScene) { coreScenes.push_back(&coreScene); }

    PhForceField& createField(const PhForceFieldDesc& desc);
    PhForceFieldLinearKernel& createKernel(const PhForceFieldLinearKernelDesc& desc);
    PhForceFieldShapeGroup& createGroup(const PhForceFieldShapeGroupDesc& desc);

    /// These report an object that the scene does not have, and a kernel that a field still uses.
    void releaseField(const PhForceField& field);
    void releaseKernel(const PhForceFieldLinearKernel& kernel);
    void releaseGroup(const PhForceFieldShapeGroup& group);

    /// Detaches, with a warning, the fields that an actor carries.
    void onActorReleased(const PhActor& actor);

    std::span<PhForceField* const> getFields() const { return fields.allPublic(); }
    std::span<PhForceFieldLinearKernel* const> getKernels() const { return kernels.allPublic(); }
    std::span<PhForceFieldShapeGroup* const> getGroups() const { return groups.allPublic(); }

    /// Before the core scenes step.
    void refreshVolumes();
    /// After the main scene has stepped, as its callbacks may have changed the fields.
    void refreshBounds();
    /// Then for each of the core scenes, when its step is done.
    void execute(const Scene& coreScene);
    /// Between two substeps of the main scene. A spring whose pull was held for a whole frame would feed every swing.
    void executeAnew(Scene& coreScene);

    void visualize(DebugGeometryBuffer& buffer);

    KernelCopyTable& getKernelCopies() { return kernelCopies; }
    ForceFieldScaleTable& getScales() { return scales; }
    const ForceFieldScaleTable& getScales() const { return scales; }
    std::span<Scene* const> getCoreScenes() const { return coreScenes; }

    /// A number that no actor bears yet, with which a field marks the actors that it has dealt with.
    uint64_t newVisit() { return ++visitCount; }

    ListCursor kernelCursor;
    ListCursor groupCursor;

private:
    ApiScene& scene;
    PhArray<Scene*> coreScenes;
    ForceFieldScaleTable scales;
    uint64_t visitCount = 0;

    // The fields use all of these, and are destroyed first.
    ObjectList<ApiForceFieldLinearKernel, PhForceFieldLinearKernel> kernels;
    KernelCopyTable kernelCopies;
    ObjectList<ApiForceFieldShapeGroup, PhForceFieldShapeGroup> groups;
    ObjectList<ApiForceField, PhForceField> fields;
};

}  // namespace ph
