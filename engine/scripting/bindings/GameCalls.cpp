#include "engine/scripting/bindings/GameCalls.h"

namespace vexil {
namespace {

/// Made by the first of them, as globals of several files come in any order.
std::vector<GameCalls>& GetAllGameCalls() {
    static std::vector<GameCalls> calls;
    return calls;
}

}  // namespace

GameCalls::GameCalls(const char* className, void (*bind)(InternalCalls& calls)) : m_ClassName(className), m_Bind(bind) {
    GetAllGameCalls().push_back(*this);
}

void GameCalls::BindAll() {
    for (const GameCalls& game : GetAllGameCalls()) {
        InternalCalls calls(game.m_ClassName, /*nameSpace=*/"");
        game.m_Bind(calls);
    }
}

}  // namespace vexil
