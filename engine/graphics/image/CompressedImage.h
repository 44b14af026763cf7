#pragma once

#include "engine/graphics/image/Image.h"

namespace vexil {

/// Copies the block rows of one compressed level into the corner of another, never touching more than
/// TextureImageSize bytes of either. With `clearRest` all other destination blocks become zero.
void CopyCompressedBlocks(TextureFormat format, const uint8_t* source, int sourceWidth, int sourceHeight,
                          uint8_t* destination, int destinationWidth, int destinationHeight, bool clearRest);

/// Decodes one compressed level into `destination`, an RGBA32 image of the level's size. Only ETC1 has a decoder;
/// other formats return false and write nothing. Blocks that the stored level lacks decode as all-zero blocks.
bool DecompressNativeTextureFormat(TextureFormat format, const uint8_t* source, const ImageView& destination);

}  // namespace vexil
