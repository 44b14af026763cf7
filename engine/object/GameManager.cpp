/*
 * Takes a dying manager out of its table slot and supplies default ray tests that report no hit.
 */
#include "engine/object/GameManager.h"

#include <algorithm>

#include "engine/object/ManagerTable.h"

namespace vexil {

GameManager::~GameManager() {
    std::ranges::replace(GetManagerTable().managers, this, nullptr);
}

bool GameManager::RaycastSurface(const Vector3f&, const Vector3f&, float, uint32_t, SurfaceHit&) {
    return false;
}

bool GameManager::RaycastAny(const Vector3f&, const Vector3f&, float, uint32_t) {
    return false;
}

}  // namespace vexil
