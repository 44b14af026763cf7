/*
 * Drives the engine frame by frame with chosen real durations and checks the game clock and the
 * queue of delayed calls that runs on it. The first two frames of a game advance by set amounts
 * instead of the real time given, so tests that need real durations get past them first; the
 * delayed call fixture does this in its constructor. Delayed calls count their runs and cleanups
 * in records on the test's stack, so a repeat must be cancelled, or its target destroyed, before
 * its record goes out of scope.
 */
#include <cmath>
#include <limits>

#include "engine/scene/time/DelayedCallManager.h"
#include "engine/scene/time/TimeManager.h"
#include "tests/engine/scene/SceneFixture.h"

namespace vexil {
namespace {

class TimeTest : public SceneFixture {
protected:
    // The hook refers to the local counter, so the hooks are reset before returning; a later frame
    // would otherwise write to a dead variable.
    int CountFixedSteps(double seconds) {
        int steps = 0;
        m_Engine.steps.fixedStep = [&steps] { ++steps; };
        m_Engine.RunFrames(1, seconds);
        m_Engine.steps = {};
        return steps;
    }

    TimeManager& m_Time = GetTimeManager();
};

TEST_F(TimeTest, StartsWithTwoSetFramesThenFollowsTheScaledClock) {
    m_Time.SetTimeScale(0.5f);
    // The first frame runs one step and stays at time 0, though 7 seconds are given. The second
    // adds 0.02 * 0.5 = 0.01, and the third uses its real length: 0.1 * 0.5 = 0.05 makes 0.06.
    EXPECT_EQ(CountFixedSteps(7), 1);
    EXPECT_EQ(m_Time.GetTime(), 0);
    EXPECT_FLOAT_EQ(m_Time.GetDeltaTime(), 0.02f);

    m_Engine.RunFrames(1, 7);
    EXPECT_NEAR(m_Time.GetTime(), 0.01, 1e-8);
    m_Engine.RunFrames(1, 0.1);
    EXPECT_NEAR(m_Time.GetTime(), 0.06, 1e-8);
    // The smoothed delta keeps 0.8 of its former value 0.01 and takes 0.2 of the new 0.05. Real
    // time is neither scaled nor set: 7 + 7 + 0.1.
    EXPECT_FLOAT_EQ(m_Time.GetSmoothDeltaTime(), 0.8f * 0.01f + 0.2f * 0.05f);
    EXPECT_DOUBLE_EQ(m_Time.GetRealtimeSinceStartup(), 14.1);
}

TEST_F(TimeTest, AStallIsCutShortAndNeverMadeUpFor) {
    m_Engine.RunFrames(2);
    // A third of a second holds 16.7 steps of 0.02, so the count depends on the remainder carried
    // in. The rest of the stall is dropped, and the next frame is 0.05 long again.
    EXPECT_THAT(CountFixedSteps(1), testing::AnyOf(16, 17));
    EXPECT_FLOAT_EQ(m_Time.GetDeltaTime(), 0.33333334f);
    EXPECT_FLOAT_EQ(m_Time.GetMaximumTimestep(), 0.33333334f);
    EXPECT_NEAR(m_Time.GetFrameRealTime(), 1.02, 1e-6);
    m_Engine.RunFrames(1, 0.05);
    EXPECT_FLOAT_EQ(m_Time.GetDeltaTime(), 0.05f);

    m_Time.SetTimeScale(0.5f);
    m_Engine.RunFrames(1, 1);
    // The cut comes before the scale. The other way round, 1 * 0.5 would be cut to 0.333 and not
    // to half of that.
    EXPECT_FLOAT_EQ(m_Time.GetDeltaTime(), 0.33333334f / 2);
}

TEST_F(TimeTest, ALevelHasAClockOfItsOwn) {
    m_Engine.RunFrames(5, 0.1);
    m_Time.DidLoadLevel();
    m_Engine.RunFrames(2, 0.25);
    EXPECT_NEAR(m_Time.GetTimeSinceLevelLoad(), 0.5, 1e-8);
    EXPECT_NEAR(m_Time.GetTime() - m_Time.GetLastTime(), 0.25, 1e-8);
}

TEST_F(TimeTest, ScaleZeroStopsFixedStepsAndAHundredOrInfinityIsRefused) {
    m_Engine.RunFrames(2);
    m_Time.SetTimeScale(0);
    for (const float refused : {100.0f, -std::numeric_limits<float>::infinity()}) m_Time.SetTimeScale(refused);
    EXPECT_TRUE(m_Engine.log.Contains("Time.timeScale is out of range"));
    // The refused values leave the scale at 0, so a frame with room for ten steps runs none.
    EXPECT_EQ(CountFixedSteps(0.2), 0);
    EXPECT_EQ(m_Time.GetDeltaTime(), 0);
}

TEST_F(TimeTest, NothingMovesInAGameThatStartsFrozen) {
    m_Engine.RunFrames(1);
    m_Time.SetTimeScale(0);
    // The first round is the game's second frame, whose set length must be scaled to 0 as well.
    for (int i = 0; i < 3; ++i) {
        m_Engine.RunFrames(1, 0.1);
        EXPECT_EQ(m_Time.GetDeltaTime(), 0) << i;
    }
}

TEST_F(TimeTest, ReadersSeeTheFixedClockDuringAStep) {
    m_Time.SetFixedDeltaTime(0);
    EXPECT_FLOAT_EQ(m_Time.GetFixedDeltaTime(), 0.0001f);
    // A power of two, so the step times are exact and can be compared without a tolerance. The
    // frames stand at 0, 0.02 and 0.17: the first runs the step at 0, the third those at 0.0625
    // and 0.125.
    m_Time.SetFixedDeltaTime(0.0625f);

    std::vector<double> seen;
    m_Engine.steps.fixedStep = [&] { seen.push_back(m_Time.GetTime()); };
    m_Engine.RunFrames(3, 0.15);
    EXPECT_THAT(seen, ElementsAre(0, 0.0625, 0.125));
    EXPECT_NEAR(m_Time.GetTime(), 0.17, 1e-8);
}

class DelayedCallTest : public SceneFixture {
protected:
    struct Call {
        std::function<void()> action;
        int runs = 0;
        int cleanups = 0;
    };

    DelayedCallTest() { m_Engine.RunFrames(2); }

    static void Run(Object*, void* data) {
        Call& call = *static_cast<Call*>(data);
        ++call.runs;
        if (call.action) call.action();
    }

    void Schedule(Call& call, float delay, float repeatRate = 0, uint32_t mode = kCallAfterUpdate) {
        const auto cleanup = [](void* data) { ++static_cast<Call*>(data)->cleanups; };
        m_Calls.ScheduleCall(Run, m_Target, delay, &call, repeatRate, cleanup, mode);
    }

    // Calls made by Schedule share the callback Run, so only the data pointer tells them apart.
    void Cancel(Call& call) {
        m_Calls.CancelCalls(m_Target, Run, [](void* data, const void* wanted) { return data == wanted; }, &call);
    }

    DelayedCallManager& m_Calls = GetDelayedCallManager();
    PPtr<Object> m_Target = &m_Engine.CreateGameObject();
};

TEST_F(DelayedCallTest, ARepeatThatFellBehindCatchesUpInOnePassInTimeOrder) {
    std::string order;
    Call repeating{[&] { order += 'r'; }};
    Call single{[&] { order += 's'; }};
    Schedule(repeating, 0.1f, 0.1f, kCallAtFrameStart);
    Schedule(single, 0.25f, 0, kCallAtFrameStart);

    // The repeat is due at 0.1, 0.2 and 0.3 and the single call at 0.25, all within this one
    // frame. The single call is cleaned up after its run, the repeat only when it is cancelled.
    m_Engine.RunFrames(1, 0.31);
    EXPECT_EQ(order, "rrsr");
    EXPECT_EQ(repeating.cleanups, 0);
    Cancel(repeating);
    EXPECT_EQ(repeating.cleanups, 1);
    EXPECT_EQ(single.cleanups, 1);
}

TEST_F(DelayedCallTest, ARepeatWhoseTimeDoesNotAdvanceRunsOncePerPassOrFrame) {
    Call notANumber, tiny, everyFrame;
    Schedule(notANumber, NAN);
    Schedule(tiny, 0, 1e-12f);
    Schedule(everyFrame, 0, DelayedCallManager::kRepeatAlways, kCallAfterUpdate | kCallNotBeforeNextFrame);
    m_Engine.RunFrames(3);
    EXPECT_EQ(notANumber.runs, 1);
    // Three frames give six runs, two passes for each frame. The call that may not run before the
    // next frame gets one run from the same frames.
    EXPECT_EQ(tiny.runs, 6);
    EXPECT_EQ(everyFrame.runs, 3);
    m_Calls.CancelAllCalls(m_Target);
}

TEST_F(DelayedCallTest, ARepeatKeepsItsRateForHours) {
    TimeManager& time = GetTimeManager();
    time.SetFixedDeltaTime(10);
    time.SetTimeScale(99);
    m_Engine.RunFrames(40, 10);
    // The clock stands near 40 * 10 * 99 = 39600 seconds. A float there moves in steps of 1/256
    // second, too coarse to add up 0.01; the 500 frames below last 10 seconds and must still give
    // about 1000 runs.
    ASSERT_GT(time.GetTime(), 10 * 3600);

    time.SetTimeScale(1);
    Call repeating;
    Schedule(repeating, 0.01f, 0.01f);
    m_Engine.RunFrames(500, 0.02);
    EXPECT_NEAR(repeating.runs, 1000, 2);
    m_Calls.CancelAllCalls(m_Target);
}

TEST_F(DelayedCallTest, CallbacksMayCancelTheNextCallAndWhatTheyScheduleWaitsAPass) {
    Call first, cancelled, third, scheduledLate;
    // Cancels the call that is next in line while the pass is under way, and adds one that is due
    // at once.
    first.action = [&] {
        Cancel(cancelled);
        Schedule(scheduledLate, 0);
    };
    third.action = [&] { EXPECT_EQ(first.runs, 1); };
    for (Call* call : {&first, &cancelled, &third}) Schedule(*call, 0);

    // A pass of another mode leaves these calls in the queue.
    m_Calls.Update(kCallInFixedStep);
    EXPECT_EQ(first.runs, 0);
    m_Calls.Update(kCallAfterUpdate);
    EXPECT_THAT((std::array{first.runs, cancelled.runs, third.runs, scheduledLate.runs}), ElementsAre(1, 0, 1, 0));
    m_Calls.Update(kCallAfterUpdate);
    EXPECT_EQ(scheduledLate.runs, 1);
    for (const Call* call : {&first, &cancelled, &third, &scheduledLate}) EXPECT_EQ(call->cleanups, 1);
}

TEST_F(DelayedCallTest, CancellingTwoKindsOfCallSparesAThird) {
    const DelayedCallManager::Callback second = [](Object*, void*) { FAIL(); };
    const DelayedCallManager::Callback third = [](Object*, void*) { Probe::Note("third"); };
    Call first;
    Schedule(first, 0);
    for (const auto other : {second, third}) {
        m_Calls.ScheduleCall(other, m_Target, 0, nullptr, 0, nullptr, kCallAfterUpdate);
    }
    m_Calls.CancelCallsOfCallbacks(m_Target, Run, second);
    Probe::TakeJournal();
    m_Calls.Update(kCallAfterUpdate);
    EXPECT_EQ(std::pair(first.runs, first.cleanups), std::pair(0, 1));
    EXPECT_THAT(Probe::TakeJournal(), ElementsAre("third"));
}

TEST_F(DelayedCallTest, CallsOfADestroyedObjectAreOnlyCleanedUp) {
    // Due at 0.1 and 0.2, while the target goes at 0.15, so just the first run happens.
    Call repeating;
    Schedule(repeating, 0.1f, 0.1f);
    DestroyObjectDelayed(m_Target.Dereference(), 0.15f);

    m_Engine.RunFrames(7);
    EXPECT_NE(m_Target.Dereference(), nullptr);
    m_Engine.RunFrames(20);
    EXPECT_EQ(m_Target.Dereference(), nullptr);
    EXPECT_EQ(repeating.runs, 1);
    EXPECT_EQ(repeating.cleanups, 1);
    EXPECT_EQ(m_Calls.GetCallCount(), 0u);
}

}  // namespace
}  // namespace vexil
