#pragma once

#include <random>

#include "engine/scripting/runtime/ManagedCalls.h"
#include "tests/support/TestApp.h"

namespace vexil {

/// One run of a test that passes if it neither crashes nor hangs. All that happens in it follows from its seed, so a
/// process makes only one: the scripts' static fields would outlive it.
///
/// VEXIL_SEED asks for another run and VEXIL_ROUNDS for a longer one. VEXIL_RACE=1 lets levels load in the background
/// while the frames go on, and so gives up repeating.
class SeededRun {
public:
    explicit SeededRun(int usualRounds);

    /// Whether there is another round. Its number is printed first.
    bool NextRound();
    int GetRound() const { return m_Round; }

    /// Left alone, the scripts' generators start from the time of day.
    void SeedScripts();

    /// A frame before which all queued loads are finished, however busy the machine is.
    void RunFrame(TestApp& app) const;

    Vector2f ChoosePoint();

    std::mt19937 random;

private:
    int m_Round = -1;
    int m_Rounds;
    bool m_IsRacing;
};

/// Calls a static method of the scripts in this folder. Null if it throws.
MonoObject* CallTestScript(const char* className, const char* method, ManagedArguments arguments = {});

}  // namespace vexil
