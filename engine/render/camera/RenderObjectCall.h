#pragma once

#include "base/containers/List.h"

namespace vexil {

class Behaviour;

/// A behaviour's wish to draw for itself after the scene of every camera; see `RenderManager::AddRenderObjectCall`.
struct RenderObjectCall {
    RenderObjectCall(Behaviour& owner, void (*call)(Behaviour&)) : owner(owner), call(call) {}

    Behaviour& owner;
    void (*call)(Behaviour&);
    ListNode<RenderObjectCall> link{this};
};

}  // namespace vexil
