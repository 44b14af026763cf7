#pragma once

#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

/// Binds calls of a game's own C++ as the runtime starts. Their class in the scripts stands in no namespace.
///
///     const GameCalls kFilmCalls("Film", [](InternalCalls& calls) {
///         calls.Add<&ShowFilm>("Show");
///     });
///
/// Each must be a global, so that it is there before the runtime.
class GameCalls {
public:
    GameCalls(const char* className, void (*bind)(InternalCalls& calls));

    static void BindAll();

private:
    const char* m_ClassName;
    void (*m_Bind)(InternalCalls& calls);
};

}  // namespace vexil
