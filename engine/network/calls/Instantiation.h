#pragma once

#include <array>
#include <optional>
#include <vector>

#include "base/math/Quaternion.h"
#include "engine/network/calls/NetworkMessageInfo.h"

namespace vexil {

class GameObject;
class Object;
class Transform;

/// Names a prefab on every peer.
struct AssetGUID {
    auto operator<=>(const AssetGUID&) const = default;

    static const char* GetTypeString() { return "GUID"; }

    template <class TransferFunction>
    void Transfer(TransferFunction& transfer) {
        constexpr const char* kNames[] = {"data[0]", "data[1]", "data[2]", "data[3]"};
        for (size_t i = 0; i < data.size(); ++i) transfer.Transfer(data[i], kNames[i]);
    }

    std::array<uint32_t, 4> data{};
};

/// The order to copy a prefab on every peer, with its fields as they travel.
struct Instantiation {
    static constexpr uint8_t kWholeGameObject = 255;

    /// A payload that is cut short, or whose pose is not finite, is logged and gives nothing.
    static std::optional<Instantiation> Read(BitStream& payload);

    /// Makes and awakens the copy, and tells its scripts. Null if that fails, which is logged, or if they destroy it.
    Object* CarryOut(GameObject& prefab, const NetworkMessageInfo& info) const;

    int32_t group = 0;
    AssetGUID asset;
    uint8_t componentIndex = kWholeGameObject;  ///< The whole game object is copied anyway; this selects the result.
    Vector3f position;
    Quaternionf rotation;
    std::vector<NetworkViewID> viewIDs;  ///< Preceded by their count.
};

// These go through the components of a game object, then through its children, depth first.

/// Puts the network views into the group, and gives them one ID each as far as both last. False unless there are as
/// many IDs as views.
bool EnlistViews(const Transform& root, std::span<const NetworkViewID> ids, int group);
std::vector<NetworkViewID> CollectViewIDs(const Transform& root);
void CallOnNetworkInstantiate(const Transform& root, const NetworkMessageInfo& info);

}  // namespace vexil
