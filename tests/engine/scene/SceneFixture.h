#pragma once

#include <gmock/gmock.h>

#include "engine/scene/lifetime/Destruction.h"
#include "tests/support/Probe.h"
#include "tests/support/TestEngine.h"

namespace vexil {

using testing::ElementsAre;
using testing::IsEmpty;

inline Transform& TransformOf(const Component& component) {
    return *component.FindComponent<Transform>();
}

class SceneFixture : public testing::Test {
protected:
    /// A probe on a game object of its own, with nothing in the journal.
    Probe& Spawn(const char* name, const Probe* parent = nullptr) {
        Probe& probe = m_Engine.Spawn<Probe>(name, parent ? &TransformOf(*parent) : nullptr);
        Probe::TakeJournal();
        return probe;
    }

    TestEngine m_Engine{UseClass<Probe>};
};

}  // namespace vexil
