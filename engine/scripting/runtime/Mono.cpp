/*
 * Answers questions about managed classes and methods that take more than one call to Mono:
 * whether they are generic, what their parameters are, which attributes they carry and which
 * overload fits. The functions keep no state between calls. Both method searches pass over static
 * and generic candidates, for which they rely on IsGenericMethod.
 */
#include "engine/scripting/runtime/Mono.h"

#include <mono/metadata/row-indexes.h>

namespace vexil {
namespace {

// Takes over the attribute info and frees it, whatever the answer. A null info means that there
// are no attributes, and a null wanted, as for a class that the API lacks, gives false.
bool TakeAttribute(MonoCustomAttrInfo* attributes, MonoClass* wanted) {
    if (!attributes) return false;
    const bool found = wanted && mono_custom_attrs_has_attr(attributes, wanted);
    mono_custom_attrs_free(attributes);
    return found;
}

}  // namespace

bool IsGenericMethod(MonoMethod* method) {
    // The embedding interface does not tell, but the first byte of the stored signature does.
    constexpr char kGenericConvention = 0x10;
    MonoImage* image = mono_class_get_image(mono_method_get_class(method));
    // The token's index counts rows from 1, the table from 0: token 0x06000005 has index 5 and is
    // row 4.
    const int row = static_cast<int>(mono_metadata_token_index(mono_method_get_token(method))) - 1;
    const MonoTableInfo* methods = mono_image_get_table_info(image, MONO_TABLE_METHOD);
    const char* blob =
        mono_metadata_blob_heap(image, mono_metadata_decode_row_col(methods, row, MONO_METHOD_SIGNATURE));
    // Moves blob past the length prefix to the convention byte. A plain instance method has 0x20
    // there, a generic one 0x30, of which the mask below leaves 0x10.
    mono_metadata_decode_blob_size(blob, &blob);
    return (*blob & kGenericConvention) != 0;
}

bool IsGenericClass(MonoClass* klass) {
    // The embedding interface does not tell, but reflection does.
    auto* type = reinterpret_cast<MonoObject*>(MonoTypeFromClass(klass));
    MonoMethod* isGeneric = mono_class_get_method_from_name(mono_object_get_class(type), "get_IsGenericType", 0);
    return IsManagedTrue(mono_runtime_invoke(isGeneric, type, nullptr, nullptr));
}

MonoClass* GetParameterClass(MonoMethod* method, int index) {
    void* iterator = nullptr;
    MonoType* type = nullptr;
    // The iterator moves forward one parameter at a time, so index 2 takes three steps. Past the
    // last parameter it gives null, so the index has to be below the parameter count.
    for (int i = 0; i <= index; ++i) type = mono_signature_get_params(mono_method_signature(method), &iterator);
    return mono_class_from_mono_type(type);
}

bool HasReferenceParameter(MonoMethod* method) {
    void* iterator = nullptr;
    while (MonoType* type = mono_signature_get_params(mono_method_signature(method), &iterator)) {
        if (mono_type_is_byref(type)) return true;
    }
    return false;
}

MonoClass* MonoClassFromType(MonoReflectionType* type) {
    return type ? mono_class_from_mono_type(mono_reflection_type_get_type(type)) : nullptr;
}

MonoReflectionType* MonoTypeFromClass(MonoClass* klass) {
    return klass ? mono_type_get_object(mono_domain_get(), mono_class_get_type(klass)) : nullptr;
}

bool HasAttribute(MonoClass* klass, MonoClass* attribute) {
    return TakeAttribute(mono_custom_attrs_from_class(klass), attribute);
}

bool HasAttribute(MonoClass* klass, MonoClassField* field, MonoClass* attribute) {
    return TakeAttribute(mono_custom_attrs_from_field(klass, field), attribute);
}

bool HasAttribute(MonoMethod* method, MonoClass* attribute) {
    return TakeAttribute(mono_custom_attrs_from_method(method), attribute);
}

MonoMethod* FindInstanceMethod(MonoClass* klass, const char* name, int parameterCount) {
    // The lookup covers one class, hence the walk, in which the most derived match wins. A static
    // or generic match does not end it, so a base class may still supply the method.
    for (; klass; klass = mono_class_get_parent(klass)) {
        MonoMethod* method = mono_class_get_method_from_name(klass, name, parameterCount);
        if (method && IsInstanceMethod(method) && !IsGenericMethod(method)) return method;
    }
    return nullptr;
}

MonoMethod* ChooseOverload(MonoMethod* method, int parameterCount) {
    if (GetParameterCount(method) == parameterCount) return method;
    MonoMethod* other =
        mono_class_get_method_from_name(mono_method_get_class(method), mono_method_get_name(method), parameterCount);
    // Falls back to the given method, so the caller cannot take the parameter count for granted.
    return other && IsInstanceMethod(other) && !IsGenericMethod(other) ? other : method;
}

bool IsManagedTrue(MonoObject* object) {
    // The class is checked before unboxing, so a boxed int 1 does not count as true.
    return object && mono_object_get_class(object) == mono_get_boolean_class() && Unbox<MonoBoolean>(object) != 0;
}

uint32_t GetMonoFieldOffset(MonoClass* klass, const char* name) {
    // The field has to exist, as a null from the lookup is passed straight on. The offset counts
    // from the start of the object, header included.
    return mono_field_get_offset(mono_class_get_field_from_name(klass, name));
}

}  // namespace vexil
