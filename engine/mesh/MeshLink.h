#pragma once

#include "base/containers/List.h"

namespace vexil {

class Mesh;
class Object;

/// An object's pointer to the mesh it draws or cooks. Through it the object is sent "OnDidModifyMesh",
/// "OnDidModifyMeshBounds" and "OnDidModifyMeshDelete"; with the last, the pointer becomes null.
class MeshLink {
public:
    explicit MeshLink(Object& user) : m_User(user) {}

    Mesh* Get() const { return m_Mesh; }
    /// True if that is another mesh than before.
    bool Set(Mesh* mesh);
    Object& GetUser() const { return m_User; }

private:
    Object& m_User;
    Mesh* m_Mesh = nullptr;
    ListNode<MeshLink> m_Node{this};
};

}  // namespace vexil
