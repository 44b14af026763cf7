#pragma once

#include <map>
#include <optional>
#include <vector>

#include "engine/network/views/NetworkViewID.h"

namespace vexil {

/// What the server has last said of the views that are part of its level. Once it has told a client the full state, it
/// tells only what changes. A client that enters the level later by itself finds the rest here.
class LevelStates {
public:
    /// `state` stands behind the view's ID in the message `id`. `hasView` tells whether this client has that view.
    void Receive(const NetworkViewID& viewID, uint8_t id, const BitStream& state, bool hasView);
    /// The full state, packed, for a view that has just been loaded. Nothing if the server has not told it.
    std::optional<BitStream> Take(const NetworkViewID& viewID, bool isAnimation);
    /// The server has ordered this client from one level to another, whose views may have the same IDs. The states that
    /// the views of the old one have taken are put aside, or forgotten if that level has begun anew.
    void ChangeLevel(int from, int to);
    /// A change has come for a view while this client is in `level`. If the state before it was put aside there, the
    /// server never left that level, and all that was put aside still holds. Answers the views that may now take it.
    std::vector<NetworkViewID> Restore(const NetworkViewID& viewID, int level);

private:
    /// How a state is packed depends on what the view observes, which nobody knows before the view is there. So each is
    /// followed both ways, as the base of the next delta.
    struct State {
        std::vector<uint8_t> numbers;    ///< As of a transform or a rigidbody.
        std::vector<uint8_t> playbacks;  ///< As of an animation.
        bool isTaken = false;            ///< By a view of this client's.
        std::optional<int> levelLeft;    ///< Put aside when this client left that level.
    };

    std::map<NetworkViewID, State> m_States;
};

}  // namespace vexil
