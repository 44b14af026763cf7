/*
 * Registers the three asset classes in one call, so that the caller needs none of their headers.
 */
#include "engine/assets/AssetClasses.h"

#include "engine/assets/AssetBundle.h"
#include "engine/assets/ResourceManager.h"
#include "engine/assets/loading/PreloadData.h"
#include "engine/object/UseClass.h"

namespace vexil {

void UseAssetClasses() {
    UseClass<AssetBundle, PreloadData, ResourceManager>();
}

}  // namespace vexil
