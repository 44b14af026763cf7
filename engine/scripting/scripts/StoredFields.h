#pragma once

#include <vector>

#include "engine/scripting/runtime/Mono.h"

// Which fields of a script class are stored, and as what. The runtime is asked once for each class.

namespace vexil {

/// What a field, or each element of it, holds.
enum class FieldKind {
    kNothing,  ///< Of a type that is not stored.
    kUnsupportedEnum,
    kBoolean,
    kByte,
    kByteEnum,
    kInt,
    kFloat,
    kDouble,
    kVector2,
    kVector3,
    kVector4,
    kRect,
    kQuaternion,
    kMatrix,
    kColor,
    kLayerMask,
    kString,
    kReference,  ///< To an engine object.
    kCurve,
    kNested,      ///< An object of a serializable class of the scripts.
    kOtherClass,  ///< Is not stored, but counts as nesting.
};

constexpr bool IsStoredKind(FieldKind kind) {
    return kind != FieldKind::kNothing && kind != FieldKind::kUnsupportedEnum && kind != FieldKind::kOtherClass;
}

struct StoredField {
    enum class Form { kSingle, kArray, kList };

    const char* name;
    uint32_t offset;
    Form form = Form::kSingle;
    FieldKind kind = FieldKind::kNothing;
    MonoClass* klass = nullptr;  ///< Of the value, or of the elements.

    MonoClass* listClass = nullptr;
    uint32_t listItemsOffset = 0;
    uint32_t listSizeOffset = 0;

    /// Whether reading changes the object that it holds, or elements of that. Other values are replaced. False in the
    /// engine's own classes, which share nothing.
    bool isReadInto = false;
};

struct StoredClass {
    MonoClass* base = nullptr;        ///< Null where the stored classes end.
    std::vector<StoredField> fields;  ///< Its own, in the order of declaration.
};

/// For any thread. The result lasts until `ForgetStoredFields`.
const StoredClass& GetStoredFields(MonoClass* klass);

/// For when the assemblies change, and no pass is running.
void ForgetStoredFields();

}  // namespace vexil
