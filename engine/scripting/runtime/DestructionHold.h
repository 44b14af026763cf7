#pragma once

namespace vexil {

/// While one lives on a thread, a script's DestroyImmediate is put off like Destroy. It is for the places where a
/// script is called in the middle of work that cannot look its objects up again.
class DestructionHold {
public:
    DestructionHold() { ++s_Count; }
    DestructionHold(const DestructionHold&) = delete;
    ~DestructionHold() { --s_Count; }

    static bool IsInForce() { return s_Count > 0; }

private:
    static inline thread_local int s_Count = 0;
};

}  // namespace vexil
