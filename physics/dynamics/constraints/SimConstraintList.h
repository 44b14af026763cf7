#pragma once

namespace ph {

class SimConstraintBase;

/// The constraints that act on one atom, newest first. The links live in the constraints.
class SimConstraintList {
public:
    struct Link {
        SimConstraintBase* owner = nullptr;
        Link* next = nullptr;
        Link** referrer = nullptr;  ///< What points at this link; null while it is in no list.

        void unlink() {
            if (!referrer) return;
            *referrer = next;
            if (next) next->referrer = referrer;
            referrer = nullptr;
        }
    };

    bool empty() const { return first == nullptr; }

    void pushFront(Link& link, SimConstraintBase& owner) {
        link = {&owner, first, &first};
        if (first) first->referrer = &link.next;
        first = &link;
    }

    template <class Visitor>
    void forEach(Visitor&& visit) const {
        for (const Link* link = first; link; link = link->next) visit(*link->owner);
    }

private:
    Link* first = nullptr;
};

}  // namespace ph
