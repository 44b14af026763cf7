/*
 * Lets scripts read the length of an audio clip, on the main thread only.
 */
#include "engine/audio/AudioClip.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterAudioClipBindings() {
    InternalCalls calls("AudioClip");
    calls.AddGetter<&AudioClip::GetLength>("length");
}

}  // namespace vexil
