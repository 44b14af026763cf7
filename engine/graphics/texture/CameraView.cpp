/*
 * Passes camera queries on to one registered function, and answers with nothing until that is set.
 */
#include "engine/graphics/texture/CameraView.h"

namespace vexil {
namespace {

CameraViewSource gSource = nullptr;

}  // namespace

void SetCameraViewSource(CameraViewSource source) {
    gSource = source;
}

std::optional<CameraView> GetCurrentCameraView() {
    return gSource ? gSource() : std::nullopt;
}

}  // namespace vexil
