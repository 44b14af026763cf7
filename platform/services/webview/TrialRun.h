#pragma once

#include <functional>

namespace vexil {

/// Runs `work` in a copy of this process, which is then thrown away. False if it crashed or threw there, or used more
/// than `seconds` of processor time. The copy has no other threads, so `work` must not wait for one.
bool SurvivesTrialRun(const std::function<void()>& work, int seconds);

}  // namespace vexil
