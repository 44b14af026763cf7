/*
 * Keeps the presented overlays in one stack of pointers that it does not own, and counts a
 * revision up whenever their picture may have changed.
 */
#include "platform/overlay/Overlay.h"

#include <algorithm>

namespace vexil {
namespace {

uint64_t gRevision = 0;

std::vector<Overlay*>& GetStack() {
    // Never destroyed: static overlays withdraw from it at exit.
    static auto* const stack = new std::vector<Overlay*>;
    return *stack;
}

}  // namespace

const std::vector<Overlay*>& Overlay::GetPresented() {
    return GetStack();
}

Overlay* Overlay::GetKeyFocus() {
    const auto found =
        std::find_if(GetStack().rbegin(), GetStack().rend(), [](Overlay* overlay) { return overlay->WantsKeys(); });
    return found == GetStack().rend() ? nullptr : *found;
}

uint64_t Overlay::GetRevision() {
    return gRevision;
}

bool Overlay::IsPresented() const {
    return std::ranges::count(GetStack(), this) > 0;
}

void Overlay::Present() {
    // Taken out first, so that an overlay is never in the stack twice.
    Withdraw();
    GetStack().push_back(this);
    Invalidate();
}

void Overlay::Withdraw() {
    // Must come before the erasure, since only a presented overlay raises the revision.
    Invalidate();
    std::erase(GetStack(), this);
}

void Overlay::Invalidate() const {
    if (IsPresented()) ++gRevision;
}

}  // namespace vexil
