#pragma once

#include "engine/graphics/device/GfxTypes.h"

// The few textures that the engine computes instead of loading: the plain colours that texture properties fall back
// to, and the falloff curves of halos and lights.

namespace vexil {

class Texture2D;

/// Creates them, once, and puts them in the built-in texture slots.
void InitializeBuiltinTextures();
/// For when all objects have been destroyed.
void ForgetBuiltinTextures();

/// These are null, or 0, before InitializeBuiltinTextures.
Texture2D* GetWhiteTexture();
Texture2D* GetHaloFalloffTexture();
Texture2D* GetAttenuationTexture();
TextureID GetBlackTextureID();
/// The neutral grey that a slot with nothing in it binds; 0 for a dimension that the device cannot sample.
TextureID GetDefaultTextureID(TextureDimension dimension);

/// The strength of a light at a squared distance given as a fraction of its squared range. It fades to 0 at 1.
float LightAttenuation(float squaredDistance);

}  // namespace vexil
