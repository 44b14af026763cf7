#include "platform/overlay/Overlay.h"

#include <algorithm>

namespace vexil {
namespace {

std::vector<Overlay*>& GetStack() {
    // Never destroyed: static overlays withdraw from it at exit.
    static auto* const stack = new std::vector<Overlay*>;
    return *stack;
}

}  // namespace

const std::vector<Overlay*>& Overlay::GetPresented() {
    return GetStack();
}

bool Overlay::IsPresented() const {
    return std::ranges::count(GetStack(), this) > 0;
}

void Overlay::Present() {
    Withdraw();
    GetStack().push_back(this);
}

void Overlay::Withdraw() {
    std::erase(GetStack(), this);
}

}  // namespace vexil
