#pragma once

namespace vexil {

/// From now on the two draw calls of GL only check that their vertices exist. The software renderer would spend most of
/// the time on compiling shaders and filling pixels, and the sanitizer does not see what it reads.
void DrawDryly();

}  // namespace vexil
