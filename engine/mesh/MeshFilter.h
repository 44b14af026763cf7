#pragma once

#include "engine/object/PPtr.h"
#include "engine/scene/Component.h"

namespace vexil {

class Mesh;

/// A component that gets its mesh from the `MeshFilter` beside it: the mesh renderer and the mesh particle emitter.
class MeshConsumer {
public:
    virtual PPtr<Mesh> GetSharedMesh() const = 0;
    virtual void SetSharedMesh(PPtr<Mesh> mesh) = 0;

protected:
    ~MeshConsumer() = default;
};

/// Says which mesh a game object shows.
class MeshFilter final : public Component {
    VEXIL_CLASS(MeshFilter, Component)
    VEXIL_DECLARE_TRANSFER()

public:
    static void InitializeClass();
    void AwakeAfterLoad(AwakeMode mode) override;

    PPtr<Mesh> GetSharedMeshRef() const { return m_Mesh; }
    void SetSharedMesh(PPtr<Mesh> mesh);
    /// A mesh that may be changed without affecting other game objects. The first call switches to a copy.
    Mesh& GetInstantiatedMesh();

private:
    void AssignMeshToRenderers();
    MeshConsumer* FindConsumer(ClassID id) const;

    PPtr<Mesh> m_Mesh;
};

}  // namespace vexil
