#pragma once

#include "tools/builder/AssetLibrary.h"
#include "tools/builder/ContentFolder.h"
#include "tools/builder/FieldAssignment.h"

// Each function adds one kind of a folder's sources to the library. Faults in a source throw a SourceError.

namespace vexil {

/// pictures/*.svg: a texture for each symbol. The sharp ones get mip maps.
void ImportPictures(const ContentFolder& folder, AssetLibrary& assets);

/// For a picture that is also seen from afar, where it would flicker. Leaves all other textures as they are.
void AddMipMaps(Draft& texture, AssetLibrary& assets);

/// fonts/*.yaml: a font, its texture and its material, all of one name. Needs the built-in shaders.
void ImportFonts(const ContentFolder& folder, AssetLibrary& assets);

/// models/*.yaml: a mesh named after the file, and its clips as "Model/Clip".
void ImportModels(const ContentFolder& folder, AssetLibrary& assets);

/// sounds/*.yaml: an audio clip for each recipe or file.
void ImportSounds(const ContentFolder& folder, AssetLibrary& assets);

/// shaders/*.shader: named both after the file and as the text declares. The text must parse, and all that it names
/// must be there.
void ImportShaders(const ContentFolder& folder, AssetLibrary& assets);

/// materials/*.yaml, which may set only what their shader declares. Their pictures get mip maps. Needs the shaders and
/// the textures, also those among the described assets.
void ImportMaterials(const ContentFolder& folder, AssetLibrary& assets);

/// assets/*.yaml: an asset of any engine or script class, field by field. They are declared before any source that may
/// refer to them, and filled in after all that they may refer to.
using DescribedAssets = std::vector<std::pair<Draft*, SourceNode>>;
DescribedAssets DeclareDescribedAssets(const ContentFolder& folder, AssetLibrary& assets);
void FillDescribedAssets(const DescribedAssets& described, const ReferenceFinder& find, const DraftSet& drafts);

}  // namespace vexil
