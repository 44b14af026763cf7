/*
 * Creates a tree with its mesh view, either from a stream or from the mesh, and stores the tree
 * behind its size. Both ways of creating it go through `makeModel`, which reports a failure and
 * returns null.
 */
#include "physics/mesh/CollisionModel.h"

#include "physics/foundation/Report.h"
#include "physics/geo/BlockArray.h"

namespace ph {
namespace {

std::unique_ptr<CollisionModel> makeModel(const Spatial::MeshInterface& mesh, FunctionRef<bool(CollisionModel&)> fill) {
    auto model = std::make_unique<CollisionModel>();
    // The view is copied before `fill` runs, because the tree is made from the model's own copy,
    // whose heap address stays put.
    model->view = mesh;
    if (!fill(*model)) {
        PhFoundationReport(PhErrorCode::kInternalError, "Collision tree is not OK.");
        return nullptr;
    }
    // The callback is dropped once the tree is done, so the view that is kept cannot call it
    // later.
    model->view.onRemap = nullptr;
    return model;
}

}  // namespace

std::unique_ptr<CollisionModel> CollisionModel::load(ChunkReader& reader, const Spatial::MeshInterface& mesh) {
    reader.Read<uint32_t>();  // The tree knows its own size.
    return makeModel(mesh, [&](CollisionModel& model) {
        return reader.IsGood() && model.tree.LoadWithMesh(model.view, reader.GetStream());
    });
}

std::unique_ptr<CollisionModel> CollisionModel::build(const Spatial::MeshInterface& mesh,
                                                      const Spatial::ModelCreateParams& params) {
    return makeModel(mesh, [&](CollisionModel& model) { return model.tree.Build(model.view, params); });
}

void CollisionModel::save(ChunkWriter& writer) const {
    // The tree goes to memory first, because its size has to be written ahead of it.
    GeoBlockArray image;
    tree.Save(image, writer.GetByteOrder());
    writer.Write(static_cast<uint32_t>(image.GetBytes().size()));
    writer.WriteBytes(image.GetBytes());
}

}  // namespace ph
