/*
 * Resolves the curves of several animation states against a hierarchy, so that a property named by
 * more than one clip is bound once. `RebuildBindings` runs first: it fills the bound curves, gives
 * each state a table indexed like them, and records the transforms that lead to each property.
 * `CheckPlaces` later compares these recorded parents with the current ones, and
 * `NotifyAnimatedTransforms` relies on its latest result. When an observed component is destroyed,
 * everything is dropped at once and a rebuild is asked for, since the bindings hold raw pointers.
 */
#include "engine/animation/binding/AnimationBindings.h"

#include <unordered_map>

#include "engine/animation/binding/AnimationBindingCache.h"
#include "engine/scene/messages/Messages.h"
#include "engine/scene/messages/NotificationManager.h"

namespace vexil {
namespace {

/// The binding index of every key that was tried; absent for those that could not be bound.
using BindingSet = std::unordered_map<BindingKey, std::optional<size_t>, BindingKey::Hash>;

/// A curve may also drive a single number of a transform, such as "m_LocalPosition.y".
int32_t GetTransformChange(std::string_view attribute) {
    // Prefixes are compared, so "m_LocalPosition.y" gives `kPositionChanged` just as the whole
    // vector does.
    if (attribute.starts_with(kLocalRotationAttribute)) return kRotationChanged;
    if (attribute.starts_with(kLocalPositionAttribute)) return kPositionChanged;
    return attribute.starts_with(kLocalScaleAttribute) ? int32_t{kScaleChanged} : 0;
}

CurveTable MakeCurveTable(const AnimationClip* clip, const BindingSet& set, std::span<const BoundCurve> boundCurves) {
    CurveTable table(boundCurves.size());
    if (!clip) return table;
    ForEachCurve(*clip, [&]<class T>(const BindingKey& key, const BasicCurve<T>& curve) {
        // `at` finds each key, because `RebuildBindings` has already tried the curves of the same
        // clips.
        const std::optional<size_t> index = set.at(key);
        // Keys do not tell the value type: a float curve could share its key with a rotation
        // curve, so the type is checked before the pointer is stored.
        if (index && IsDriving(curve) && boundCurves[*index].Takes<T>()) table[*index] = &curve;
    });
    return table;
}

}  // namespace

void AnimationBindings::RebuildBindings(const AnimationStates& states, Transform& root) {
    ClearBindings();
    BindingSet set;
    std::vector<Transform*> driven;
    // The root is step 0 and has no parent here, which ends the recursion of `AddPath` and keeps
    // it in place even if the root itself is moved.
    m_PathSteps = {{&root, nullptr, 0}};
    const auto bind = [&](const BindingKey& key, const auto&) {
        // A new key starts out absent and stays so if binding fails, so a missing bone that ten
        // clips name is looked up once.
        const auto [entry, isNew] = set.try_emplace(key);
        const auto bound = isNew ? AnimationBindingCache::Get().BindCurve(key, root) : std::nullopt;
        if (!bound) return;
        entry->second = m_BoundCurves.size();
        m_BoundCurves.push_back(*bound);
        m_BoundCurves.back().pathStep = AddPath(*bound->component->FindComponent<Transform>());
        if (key.classID != ClassID::kTransform) return;
        driven.push_back(&bound->GetTransform());
        m_TransformChangeMask |= GetTransformChange(key.attribute);
    };
    for (const auto& state : states) {
        if (const AnimationClip* clip = state->GetClip()) ForEachCurve(*clip, bind);
    }
    // Tables need the final count, hence a second pass: if one clip binds 3 properties and the
    // next adds 2, both tables have 5 entries.
    for (const auto& state : states) state->SetCurveTable(MakeCurveTable(state->GetClip(), set, m_BoundCurves));

    // `CollectAnimatedTransforms` searches this list by bisection.
    std::ranges::sort(driven);
    CollectAnimatedTransforms(root, driven);
    for (Transform* transform : driven) {
        if (!transform->IsChildOf(root)) m_AnimatedSteps.push_back(AddPath(*transform));  // Found by "..".
    }
    ObserveComponents();
    m_NeedRebuilding = false;
}

// Adds missing ancestors first, so `previous` is smaller than a step's own index. For "arm/hand"
// below a fresh root, the arm becomes step 1 and the hand step 2.
size_t AnimationBindings::AddPath(Transform& transform) {
    const auto known = std::ranges::find(m_PathSteps, &transform, &PathStep::transform);
    if (known != m_PathSteps.end()) return known - m_PathSteps.begin();
    Transform* parent = transform.GetParent();
    const size_t previous = parent ? AddPath(*parent) : 0;  // A path may also leave the root, by "..".
    m_PathSteps.push_back({&transform, parent, previous});
    return m_PathSteps.size() - 1;
}

// One forward pass is enough, because the step before each one has already been judged. If the arm
// was moved elsewhere, the hand is out of place too, though its own parent is unchanged. Results
// are computed anew, so a part that returns to its parent counts again.
void AnimationBindings::CheckPlaces() {
    for (PathStep& step : m_PathSteps) {
        if (step.parent)
            step.isInPlace = m_PathSteps[step.previous].isInPlace && step.transform->GetParent() == step.parent;
    }
    for (BoundCurve& bound : m_BoundCurves) bound.isInPlace = m_PathSteps[bound.pathStep].isInPlace;
}

void AnimationBindings::CollectAnimatedTransforms(Transform& transform, std::span<const Transform* const> driven) {
    // Does not descend further, so a driven hand below a driven arm adds no step of its own.
    if (std::ranges::binary_search(driven, &transform)) return m_AnimatedSteps.push_back(AddPath(transform));
    for (size_t i = 0; i < transform.GetChildCount(); ++i) {
        if (Transform* child = transform.GetChild(i)) CollectAnimatedTransforms(*child, driven);
    }
}

void AnimationBindings::ObserveComponents() {
    std::vector<const Component*> components;
    for (const BoundCurve& bound : m_BoundCurves) components.push_back(bound.component);
    for (const PathStep& step : m_PathSteps) components.push_back(step.transform);
    std::ranges::sort(components);
    // A bound transform is also a path step, and several curves can share a component; each needs
    // just one observer.
    components.erase(std::ranges::unique(components).begin(), components.end());

    const auto clear = [](Object*, void* self) { static_cast<AnimationBindings*>(self)->ClearBindings(); };
    for (const Component* component : components) {
        GetNotificationManager()->AddObserver(messages::kOnDestroyedComponent, clear, this, component);
    }
}

void AnimationBindings::ClearBindings() {
    // A finished rebuild leaves at least the root's step, so an empty list means there is nothing
    // to undo.
    if (m_PathSteps.empty()) return;
    // The observers carry `this`, so they must go before the object does; the destructor comes
    // through here as well.
    if (NotificationManager* manager = GetNotificationManager()) {
        manager->RemoveObserver(messages::kOnDestroyedComponent, this);
    }
    m_BoundCurves.clear();
    m_PathSteps.clear();
    m_AnimatedSteps.clear();
    m_TransformChangeMask = 0;
    m_NeedRebuilding = true;
}

void AnimationBindings::NotifyAnimatedTransforms(int32_t extraChanges) const {
    for (const size_t index : m_AnimatedSteps) {
        const PathStep& step = m_PathSteps[index];
        if (step.isInPlace) step.transform->SendTransformChanged(m_TransformChangeMask | extraChanges);
    }
}

}  // namespace vexil
