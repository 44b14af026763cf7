/*
 * Resolves the key of a curve to a component and the place in it where values are written.
 * BindCurve finds the transform by path and the component on it; BindProperty then tries the
 * built-in transform attributes and the material, and otherwise looks the field up in a type tree.
 * Trees are kept by class, and script fields by script class and attribute, so that later bindings
 * skip the search. A path, component or field that is not found gives nullopt. Binding a script
 * field needs a registered script runtime.
 */
#include "engine/animation/binding/AnimationBindingCache.h"

#include "engine/animation/binding/AnimatedScripts.h"
#include "engine/assets/TransferUtility.h"
#include "engine/object/TextAsset.h"
#include "engine/scene/ScriptComponentPolicy.h"

namespace vexil {
namespace {

using Kind = BoundCurve::Kind;

Component* FindScriptComponent(const GameObject& gameObject, PPtr<Object> script) {
    for (size_t i = 0; i < gameObject.GetComponentCount(); ++i) {
        if (gameObject.GetComponentClassIDAtIndex(i) != ClassID::kMonoBehaviour) continue;
        Component* component = gameObject.GetComponentAtIndex(i);
        if (component && script == GetScriptComponentPolicy()->GetScript(*component)) return component;
    }
    return nullptr;
}

Component* FindComponent(const GameObject& gameObject, const BindingKey& key) {
    switch (key.classID) {
        case ClassID::kMonoBehaviour: return FindScriptComponent(gameObject, key.script);
        // A material is not looked up as a component; its curves are bound through the renderer on
        // the game object.
        case ClassID::kMaterial: return gameObject.FindComponentOfClass(ClassID::kRenderer);
        default: return gameObject.FindComponentOfClass(key.classID);
    }
}

std::optional<Kind> GetFieldKind(const TypeTree& field) {
    if (field.type == "float") return Kind::kFloatField;
    // A UInt8 field counts as a bool only with the boolean flag; a plain byte cannot be animated.
    if (field.type == "bool" || (field.type == "UInt8" && (field.metaFlags & kMetaBoolean))) return Kind::kBoolField;
    return std::nullopt;
}

/// The field must lie in the component itself or in its `scriptInstance`; anything further away may be replaced.
std::optional<BoundCurve> BindField(Component& component, const TypeTree& tree, std::string_view attribute,
                                    std::span<const std::byte> scriptInstance = {}) {
    const TypeTree* field = FindTypeTreeNodeByPath(tree, attribute);
    const std::optional<Kind> kind = field ? GetFieldKind(*field) : std::nullopt;
    if (!kind) return std::nullopt;
    if (field->byteOffset != TypeTree::kNone) {
        return BoundCurve{.component = &component, .kind = *kind, .fieldOffset = uint32_t(field->byteOffset)};
    }
    // Unsigned, so that one test covers both sides: in an instance of 64 bytes, a field 16 bytes
    // in gives 16, while one that lies before the instance wraps round to a huge value. An empty
    // instance rejects every field.
    const uintptr_t offset =
        reinterpret_cast<uintptr_t>(field->fieldAddress) - reinterpret_cast<uintptr_t>(scriptInstance.data());
    if (offset >= scriptInstance.size()) return std::nullopt;
    return BoundCurve{
        .component = &component, .kind = *kind, .isInScriptInstance = true, .fieldOffset = uint32_t(offset)};
}

/// The tree of a script holds addresses in this very instance, so it is not kept.
std::optional<BoundCurve> FindScriptField(Component& script, std::string_view attribute) {
    const std::span<const std::byte> instance = GetAnimatedScripts()->GetInstanceMemory(script);
    TypeTree tree;
    GenerateTypeTree(script, tree);
    return BindField(script, tree, attribute, instance);
}

}  // namespace

bool IsAnimatable(const TypeTree& componentFields, std::string_view attribute) {
    const TypeTree* field = FindTypeTreeNodeByPath(componentFields, attribute);
    return field && GetFieldKind(*field);
}

AnimationBindingCache& AnimationBindingCache::Get() {
    static AnimationBindingCache cache;
    return cache;
}

std::optional<BoundCurve> AnimationBindingCache::BindCurve(const BindingKey& key, Transform& root) {
    const Transform* transform = key.path.empty() ? &root : root.Find(key.path);
    Component* component = transform ? FindComponent(*transform->GetGameObject(), key) : nullptr;
    return component ? BindProperty(key.classID, *component, key.attribute) : std::nullopt;
}

std::optional<BoundCurve> AnimationBindingCache::BindProperty(ClassID classID, Component& component,
                                                              std::string_view attribute) {
    // Any other transform attribute falls through to the field lookup.
    if (classID == ClassID::kTransform) {
        if (attribute == kLocalRotationAttribute) return BoundCurve{&component, Kind::kRotation};
        if (attribute == kLocalPositionAttribute) return BoundCurve{&component, Kind::kPosition};
        if (attribute == kLocalScaleAttribute) return BoundCurve{&component, Kind::kScale};
    }
    if (classID == ClassID::kMaterial) {
        const std::optional<MaterialBinding> material = MaterialBinding::Parse(attribute);
        if (!material) return std::nullopt;
        return BoundCurve{.component = &component, .kind = Kind::kMaterial, .material = *material};
    }
    if (component.GetClassID() == ClassID::kMonoBehaviour) return BindScriptField(component, attribute);
    return BindField(component, GetTypeTree(component), attribute);
}

const TypeTree& AnimationBindingCache::GetTypeTree(Component& component) {
    // One tree, generated from the first component of a class, serves the whole class. That works
    // because BindField is given no instance here and so accepts only fields with a byte offset,
    // not those known by address.
    const auto [entry, isNew] = m_TypeTrees.try_emplace(component.GetClassID());
    if (isNew) GenerateTypeTree(component, entry->second);
    return entry->second;
}

std::optional<BoundCurve> AnimationBindingCache::BindScriptField(Component& script, std::string_view attribute) {
    const void* scriptClass = GetAnimatedScripts()->GetClass(script);
    if (!scriptClass) return std::nullopt;
    // A failed search is kept too, as nullopt, so an absent field is looked for only once per
    // script class.
    const auto [entry, isNew] = m_ScriptFields.try_emplace({scriptClass, std::string(attribute)});
    if (isNew) entry->second = FindScriptField(script, attribute);
    // A copy, because the entry still names the script on which the field was first found; only
    // its kind and offset hold for the others.
    std::optional<BoundCurve> bound = entry->second;
    if (bound) bound->component = &script;
    return bound;
}

}  // namespace vexil
