/*
 * Reads an order to instantiate a prefab from a payload and carries it out on this peer. Read
 * checks the fields, and CarryOut then clones the prefab, hands out view IDs, awakens the clone
 * and calls its scripts, in that order. EnlistViews and CollectViewIDs share one walk over the
 * hierarchy, so IDs collected from one copy fall on the same views of another. Objects are held as
 * PPtr wherever scripts may run and destroy them.
 */
#include "engine/network/calls/Instantiation.h"

#include "engine/network/NetworkLog.h"
#include "engine/network/calls/PackMonoRPC.h"
#include "engine/network/state/StateSerializer.h"
#include "engine/network/views/NetworkView.h"
#include "engine/scene/Transform.h"
#include "engine/scene/lifetime/Cloning.h"

namespace vexil {
namespace {

template <class T>
void CollectComponents(const Transform& transform, std::vector<PPtr<T>>& found) {
    // The components of this object come before those of its children. Changing the order would
    // pair IDs with the wrong views.
    const GameObject& gameObject = *transform.GetGameObject();
    for (size_t i = 0; i < gameObject.GetComponentCount(); ++i) {
        if (const T* component = ObjectCast<T>(gameObject.GetComponentAtIndex(i))) found.push_back(component);
    }
    for (size_t i = 0; i < transform.GetChildCount(); ++i) {
        const Transform* child = transform.GetChild(i);
        if (child && child->GetGameObject()) CollectComponents(*child, found);
    }
}

/// Of a game object or a component.
const Transform* FindTransform(Object* object) {
    if (const auto* component = ObjectCast<Component>(object)) return component->FindComponent<Transform>();
    const auto* gameObject = ObjectCast<GameObject>(object);
    return gameObject ? gameObject->FindComponent<Transform>() : nullptr;
}

bool ReadFields(BitStream& payload, Instantiation& order) {
    StateSerializer reader(payload, StateSerializer::kReading);
    reader.SerializeInt(order.group);
    for (uint32_t& word : order.asset.data) {
        // These words bypass the reader, so its IsOk below would not notice that they are cut
        // short.
        if (!payload.ReadUInt32(word)) return false;
    }
    reader.SerializeChar(order.componentIndex);
    reader.SerializeVector3(order.position);
    reader.SerializeQuaternion(order.rotation);

    uint32_t count;
    // The count must fit the bits that are left, at kShortBits for each ID, before it sizes the
    // vector. Otherwise a few bytes could demand billions of elements.
    if (!payload.ReadUInt32(count) || count > payload.GetUnreadBits() / NetworkViewID::kShortBits) return false;
    order.viewIDs.resize(count);
    for (NetworkViewID& id : order.viewIDs) reader.SerializeViewID(id);
    return reader.IsOk() && reader.IsFinite();
}

}  // namespace

std::optional<Instantiation> Instantiation::Read(BitStream& payload) {
    if (Instantiation order; ReadFields(payload, order)) return order;
    NetLogError("Network.Instantiate received malformed data");
    return std::nullopt;
}

Object* Instantiation::CarryOut(GameObject& prefab, const NetworkMessageInfo& info) const {
    Object* source = &prefab;
    if (componentIndex != kWholeGameObject) {
        // A prefab with two components accepts 0 and 1; an index of 2 gives null and ends in the
        // error below.
        source = componentIndex < prefab.GetComponentCount() ? prefab.GetComponentAtIndex(componentIndex) : nullptr;
    }
    if (!source) {
        NetLogError("Network.Instantiate component index is out of bounds.");
        return nullptr;
    }

    // The views get their IDs before any script awakens.
    ClonePairs pairs;
    const PPtr<Object> clone = CloneObject(*source, position, rotation, pairs);
    const PPtr<Transform> root = FindTransform(clone.GetIfLoaded());
    // A clone without a transform has no views to enlist, so it matches only an empty list. A
    // mismatch is logged, but the copy is kept and still awakened.
    if (root.GetIfLoaded() ? !EnlistViews(*root.GetIfLoaded(), viewIDs, group) : !viewIDs.empty()) {
        NetLogError("Network.Instantiate received non-matching number of view id's as contained in prefab");
    }
    AwakeClonedObjects(pairs);

    // Awakening runs scripts, which may have destroyed the copy, so both references are looked up
    // again.
    if (const Transform* survivor = root.GetIfLoaded()) CallOnNetworkInstantiate(*survivor, info);
    return clone.GetIfLoaded();
}

bool EnlistViews(const Transform& root, std::span<const NetworkViewID> ids, int group) {
    std::vector<PPtr<NetworkView>> views;
    CollectComponents(root, views);
    for (const PPtr<NetworkView> view : views) view->SetGroup(group);
    // With three views and two IDs, the first two views get theirs, the third keeps its own, and
    // the result is false. All three are in the group by then.
    for (size_t i = 0; i < std::min(views.size(), ids.size()); ++i) views[i]->SetViewID(ids[i]);
    return views.size() == ids.size();
}

std::vector<NetworkViewID> CollectViewIDs(const Transform& root) {
    std::vector<PPtr<NetworkView>> views;
    CollectComponents(root, views);
    std::vector<NetworkViewID> ids;
    for (const PPtr<NetworkView> view : views) ids.push_back(view->GetViewID());
    return ids;
}

void CallOnNetworkInstantiate(const Transform& root, const NetworkMessageInfo& info) {
    std::vector<PPtr<MonoBehaviour>> scripts;
    CollectComponents(root, scripts);
    // The list is complete before the first call, and each script is looked up just before its
    // turn, because an earlier one may have destroyed it.
    for (const PPtr<MonoBehaviour> reference : scripts) {
        MonoBehaviour* script = reference.GetIfLoaded();
        if (!script) continue;

        if (!script->GetInstance()) {
            NetLogError(script->GetGameObject()->GetInstanceID(),
                        "Network instantiated object, %s, has a missing script component attached", script->GetName());
        } else if (MonoMethod* method = script->FindMethod(ScriptMethod::kOnNetworkInstantiate)) {
            // A handler may take a NetworkMessageInfo, which is filled from `info` and needs no
            // bits. An int parameter would find nothing to read and fail.
            BitStream noArguments;
            UnpackAndInvoke(*script, method, noArguments, info, script->GetInstanceID());
        }
    }
}

}  // namespace vexil
