/*
 * Turns mesh data built in memory into the fields of a draft, by way of the live Mesh object
 * behind it.
 */
#include "tools/builder/import/MeshData.h"

#include "engine/mesh/Mesh.h"
#include "tools/builder/Draft.h"

namespace vexil {

void MeshData::StoreIn(Draft& draft) const {
    std::vector<BoneInfluence> skin;
    // Each vertex hangs on one bone with full weight; without bones the skin stays empty.
    for (const int bone : bones) skin.push_back({.weight = {1}, .boneIndex = {bone}});

    draft.Commit();
    auto& mesh = static_cast<Mesh&>(draft.GetObject());
    mesh.SetVertices(positions);
    mesh.SetNormals(normals);
    mesh.SetUV(uvs);
    mesh.SetColors(colors);
    mesh.SetSkin(skin);
    mesh.SetBindPoses(bindPoses);
    mesh.SetTriangles(indices);
    draft.TakeFieldsFromObject();
}

}  // namespace vexil
