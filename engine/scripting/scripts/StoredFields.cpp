/*
 * Works out from runtime metadata which fields of a class are stored and in what form, and caches
 * the answer by class. `GetStoredFields` describes a class on the first request, under a lock. A
 * description covers one class and merely names its base, so a caller gets the inherited fields by
 * asking again with `base`. Nested classes are likewise recorded but not followed, so classes that
 * refer to each other cause no endless descent.
 */
#include "engine/scripting/scripts/StoredFields.h"

#include <mono/metadata/image.h>

#include <mutex>
#include <unordered_map>

#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/scripts/MonoManager.h"

namespace vexil {
namespace {

using enum FieldKind;

std::mutex gMutex;
std::unordered_map<MonoClass*, StoredClass> gClasses;

// The excluding flags are tested first, so a static or read-only field stays out even if it is
// marked as serialized.
bool IsStored(MonoClass* klass, MonoClassField* field, bool storesPrivateFields) {
    constexpr uint32_t kNeverStored =
        MONO_FIELD_ATTR_STATIC | MONO_FIELD_ATTR_INIT_ONLY | MONO_FIELD_ATTR_NOT_SERIALIZED;
    const uint32_t flags = mono_field_get_flags(field);
    if (flags & kNeverStored) return false;
    // Access is a number within the mask, not a single bit. Public is 6 and shares a bit with
    // family, which is 4, so the masked value has to be compared as a whole.
    const bool isPublic = (flags & MONO_FIELD_ATTR_FIELD_ACCESS_MASK) == MONO_FIELD_ATTR_PUBLIC;
    return isPublic || storesPrivateFields || HasAttribute(klass, field, GetCommonClasses().serializeField);
}

int GetTypeCode(MonoClass* klass) {
    return mono_type_get_type(mono_class_get_type(klass));
}

bool IsEngineObject(MonoClass* klass) {
    return GetTypeCode(klass) == MONO_TYPE_CLASS && IsSubclassOf(klass, GetCommonClasses().object);
}

bool IsOfEngine(MonoClass* klass) {
    return mono_class_get_image(klass) == mono_class_get_image(GetCommonClasses().object);
}

bool IsSerializableClass(MonoClass* klass) {
    return (mono_class_get_flags(klass) & MONO_TYPE_ATTR_SERIALIZABLE) && !IsAbstractClass(klass) &&
           GetMonoManager().GetAssemblyIndexOfImage(mono_class_get_image(klass)) >= 0;
}

// The suffix `1 is the runtime's mark for one type parameter, so the name matches a list of
// whatever element type.
bool IsList(MonoClass* klass) {
    return mono_class_get_image(klass) == mono_get_corlib() && std::string_view(mono_class_get_name(klass)) == "List`1";
}

FieldKind ClassifyEnum(MonoClass* klass) {
    MonoClass* underlying = mono_class_from_mono_type(mono_class_enum_basetype(klass));
    // Byte enumerations keep a kind of their own, while those based on int are handled as plain
    // ints. Other bases, such as short or long, are unsupported.
    if (underlying == mono_get_byte_class()) return kByteEnum;
    return underlying == mono_get_int32_class() ? kInt : kUnsupportedEnum;
}

/// The kinds that a single field and an element have in common.
FieldKind Classify(MonoClass* klass) {
    // Exact matches come first, then enumerations. Engine objects are tested before serializable
    // classes, so one that is both is held as a reference. Structs not in the table and generic
    // instances have other type codes than a class and end as `kNothing`.
    const CommonClasses& common = GetCommonClasses();
    const std::pair<MonoClass*, FieldKind> known[] = {
        {mono_get_boolean_class(), kBoolean}, {mono_get_byte_class(), kByte},     {mono_get_int32_class(), kInt},
        {mono_get_single_class(), kFloat},    {mono_get_string_class(), kString}, {common.vector2, kVector2},
        {common.vector3, kVector3},           {common.vector4, kVector4},         {common.rect, kRect},
        {common.quaternion, kQuaternion},     {common.matrix4x4, kMatrix},        {common.color, kColor},
        {common.layerMask, kLayerMask},
    };
    for (const auto& [candidate, kind] : known) {
        if (klass == candidate) return kind;
    }
    if (mono_class_is_enum(klass)) return ClassifyEnum(klass);
    if (IsEngineObject(klass)) return kReference;
    if (GetTypeCode(klass) != MONO_TYPE_CLASS) return kNothing;
    return IsSerializableClass(klass) ? kNested : kOtherClass;
}

// Doubles and curves are recognised here and not in `Classify`, which also judges elements. A
// `double` is therefore stored, but a `double[]` gives `kNothing`.
FieldKind ClassifySingle(MonoClass* klass, MonoClass* owner) {
    if (klass == mono_get_double_class()) return kDouble;
    if (klass == GetCommonClasses().animationCurve) return kCurve;
    const FieldKind kind = Classify(klass);
    // A field of its owner's own type, such as `Node next` in `Node`, would nest without end.
    // References are exempt, since they do not embed the object.
    return klass == owner && kind != kReference ? kNothing : kind;
}

StoredField DescribeField(MonoClass* owner, MonoClassField* field) {
    StoredField stored{.name = mono_field_get_name(field), .offset = mono_field_get_offset(field)};
    MonoClass* klass = mono_class_from_mono_type(mono_field_get_type(field));
    // Matches one-dimensional arrays. Others are treated as single values, for which `Classify`
    // finds no kind.
    if (GetTypeCode(klass) == MONO_TYPE_SZARRAY) {
        stored.form = StoredField::Form::kArray;
        stored.klass = mono_class_get_element_class(klass);
    } else if (IsList(klass)) {
        // The element type is read from the list's backing array: for a `List<int>`, `_items` is
        // an `int[]`, whose element class is int. The offsets below give access to that array and
        // the count without calling the list's methods.
        MonoType* itemsType = mono_field_get_type(mono_class_get_field_from_name(klass, "_items"));
        stored.form = StoredField::Form::kList;
        stored.klass = mono_class_get_element_class(mono_class_from_mono_type(itemsType));
        stored.listClass = klass;
        stored.listItemsOffset = GetMonoFieldOffset(klass, "_items");
        stored.listSizeOffset = GetMonoFieldOffset(klass, "_size");
    } else {
        stored.klass = klass;
    }
    stored.kind = stored.form == StoredField::Form::kSingle ? ClassifySingle(klass, owner) : Classify(stored.klass);
    const bool isList = stored.form == StoredField::Form::kList && IsStoredKind(stored.kind);
    // For example, `List<int>` is read into and `int[]` is replaced, while an array of nested
    // objects counts because its elements are changed.
    stored.isReadInto = (isList || stored.kind == kNested || stored.kind == kCurve) && !IsOfEngine(owner);
    return stored;
}

StoredClass DescribeClass(MonoClass* klass) {
    const CommonClasses& common = GetCommonClasses();
    StoredClass stored;
    MonoClass* base = mono_class_get_parent(klass);
    // The walk ends at these three classes, so their own fields are not described as part of a
    // script.
    if (base != common.monoBehaviour && base != common.scriptableObject && base != mono_get_object_class()) {
        stored.base = base;
    }

    const bool storesPrivateFields = HasAttribute(klass, common.serializePrivateVariables);
    void* iterator = nullptr;
    while (MonoClassField* field = mono_class_get_fields(klass, &iterator)) {
        // `IsStored` looks at flags and attributes, not at the type. Fields of unsupported kinds
        // are thus listed too, and users have to test `IsStoredKind`.
        if (IsStored(klass, field, storesPrivateFields)) stored.fields.push_back(DescribeField(klass, field));
    }
    return stored;
}

}  // namespace

const StoredClass& GetStoredFields(MonoClass* klass) {
    // The lock is held while a class is described, and the mutex is not recursive, so
    // `DescribeClass` must not call back into this function.
    const std::lock_guard lock(gMutex);
    const auto known = gClasses.find(klass);
    // References into an `unordered_map` survive later insertions, so a result stays valid while
    // other classes are added.
    return known != gClasses.end() ? known->second : gClasses.emplace(klass, DescribeClass(klass)).first->second;
}

// Entries hold class pointers and field names owned by the runtime, which must not outlive the
// assemblies they came from. Clearing also ends every reference handed out before.
void ForgetStoredFields() {
    const std::lock_guard lock(gMutex);
    gClasses.clear();
}

}  // namespace vexil
