#pragma once

namespace vexil {

class Object;

/// Takes charge of an asset that was made for copies of an object to refer to. Scripts must not be able to reach it, as
/// it goes when no component of the engine refers to it any more.
void AddAssetForCopies(Object& asset);

/// Searches only once there are many. Must not run while something is being copied.
void DeleteUnusedAssetsForCopies();

}  // namespace vexil
