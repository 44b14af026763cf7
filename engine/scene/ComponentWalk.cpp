/*
 * Stacks the walks of a game object, so they must end in the reverse order of starting.
 */
#include "engine/scene/ComponentWalk.h"

#include <utility>

namespace vexil {

ComponentWalk::ComponentWalk(GameObject& gameObject)
    : m_GameObject(&gameObject), m_Outer(std::exchange(gameObject.m_InnermostWalk, this)) {}

ComponentWalk::~ComponentWalk() {
    if (m_GameObject) m_GameObject->m_InnermostWalk = m_Outer;
}

}  // namespace vexil
