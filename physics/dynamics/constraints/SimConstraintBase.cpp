/*
 * Links a constraint into a list of each of its atoms and out again, invalidating islands both
 * times.
 */
#include "physics/dynamics/constraints/SimConstraintBase.h"

namespace ph {

void SimConstraintBase::attach(SimBodyAtom* first, SimBodyAtom* second, SimConstraintList SimBodyAtom::* list) {
    atom0 = first;
    atom1 = second;
    if (atom0) (atom0->*list).pushFront(link0, *this);
    // A constraint with the same atom on both sides is listed once.
    if (atom1 && atom1 != atom0) (atom1->*list).pushFront(link1, *this);
    invalidateIslands();
}

void SimConstraintBase::detach() {
    link0.unlink();
    link1.unlink();
    // Still works after unlinking, as the atom pointers are kept.
    invalidateIslands();
}

}  // namespace ph
