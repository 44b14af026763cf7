#pragma once

#include "physics/foundation/Flags.h"
#include "physics/scene/graph/FwInteraction.h"

namespace ph {

class RbActor;
class Scene;

/// What changed about the two sides of an interaction.
enum class DirtyBit : uint8_t {
    kSettings = 0x1,    ///< Anything that decides its type, its reports or the values of its contacts.
    kUserFilter = 0x2,  ///< The user's actor-pair filter must be asked again.
};
using DirtyFlags = PhFlags<DirtyBit>;

/// An interaction between two rigid actors. Changes to either side do not reach it at once: they mark it dirty, and
/// the narrow phase brings it up to date before the next substep.
class CoreInteraction : public FwInteraction {
public:
    RbActor& getRbActor(int side) const;
    Scene& getScene() const;

    void setDirty(DirtyFlags flags = DirtyBit::kSettings);

    /// Reads the settings of both sides again.
    virtual void updateState() {}

    /// Takes it out of the scene and destroys it. An actor that leaves does so with those that it still has.
    virtual void release() = 0;

protected:
    using FwInteraction::FwInteraction;
    ~CoreInteraction() = default;

    /// Takes it out of the lists of the scene and the two actors, and out of the dirty list.
    void leaveScene();

private:
    friend class NPhaseCore;

    /// What the narrow phase does with a dirty interaction. It may replace the interaction with another.
    virtual void refresh(DirtyFlags) { updateState(); }

    ListSlot dirtySlot;
    DirtyFlags dirtyFlags;
};

}  // namespace ph
