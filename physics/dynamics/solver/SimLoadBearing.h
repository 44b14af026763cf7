#pragma once

#include "physics/dynamics/bodies/SimBodyAtom.h"
#include "physics/dynamics/solver/rows/SimRowContext.h"
#include "physics/foundation/LowMemory.h"

namespace ph {

/// Lets light bodies carry heavy ones.
///
/// A pass of the solver hands a load on only as fast as the body in between can move, so that a heavy body would sink
/// through a light one. A body that a heavier one presses with many times its own weight therefore counts as heavier
/// than it is, in all rows of a step. The momentum and the spin that this takes are given back after the step.
class SimLoadBearing {
public:
    void clear() { contacts.clear(); }

    /// Whether either body may count as heavier than it is, so that `add` must be called.
    static bool concerns(const SimSolverPair& pair) {
        if (!pair.side0.isPushed || !pair.side1.isPushed) return false;
        const SimBodyAtom& atom = *pair.side0.atom;
        const SimBodyAtom& other = *pair.side1.atom;
        return atom.solvedInverseMass != other.solvedInverseMass || atom.solvedInverseMass != atom.inverseMass.mass;
    }

    /// `load` is the impulse with which a contact pressed on both in the last step. That of a blow does not count, or
    /// the struck body would strike on as a heavier one. `slides` tells in the end whether the two slid on each other.
    /// To be called before the solver reads any mass.
    void add(const SimSolverPair& pair, const PhVec3& normal, float load, const bool& slides,
             const SimStepSettings& step);

    /// To be called once the velocities are final.
    void giveBack(const SimStepSettings& step);

private:
    /// Of two bodies of which one counts, or has just counted, as heavier than it is.
    struct Contact {
        SimSolverPair pair;
        PhVec3 normal;
        const bool* slides;
    };

    /// A heavy body, with the shares that those below it have taken.
    struct Load {
        SimSolverBody* body;
        const SimBodyAtom* atom;
        PhVec3 normal;  ///< Of the contact that it rests on, and turns about.
        float mass;     ///< Both are with those of its bearers.
        float inertia;
        PhVec3 momentum{};
        float spin = 0;
        DynVelocity gain{};

        void findGain(const SimStepSettings& step);
    };

    /// Returns whether it has just been learned what `bearer` carries.
    bool findLoad(const SimSolverSide& bearer, const SimSolverSide& other, const Contact& contact,
                  const SimStepSettings& step);

    LowArray<Contact> contacts;
    LowArray<Load> loads;
    LowArray<SimSolverBody*> bearers;
};

}  // namespace ph
