#pragma once

#include <random>

#include "tests/game/abuse/BundleCopy.h"

namespace vexil {

/// A copy of the bundle that can be damaged again and again. It starts out whole.
class DamagedBundle : public BundleCopy {
public:
    /// Replaces the last damage. A file of many objects is hit more often, and at times far more.
    void Damage(std::mt19937& random);

private:
    struct Patch {
        std::string path;
        size_t position;
        std::string original;
    };

    std::vector<Patch> m_Patches;
};

}  // namespace vexil
