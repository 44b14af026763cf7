/*
 * Wraps the Mono embedding API for questions about managed classes, methods, attributes and boxed
 * values. The functions keep no state, and several accept null and answer false or null, so that
 * lookups can be chained.
 */
#include "engine/scripting/Mono.h"

namespace vexil {
namespace {

// Takes ownership of the attributes and frees them even when the wanted class is null.
bool TakeAttribute(MonoCustomAttrInfo* attributes, MonoClass* wanted) {
    if (!attributes) return false;
    const bool found = wanted && mono_custom_attrs_has_attr(attributes, wanted);
    mono_custom_attrs_free(attributes);
    return found;
}

}  // namespace

MonoClass* GetParameterClass(MonoMethod* method, int index) {
    void* iterator = nullptr;
    MonoType* type = nullptr;
    // The iterator moves on by one parameter per call, so index 0 takes one call and index 2 takes
    // three.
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

MonoMethod* FindInstanceMethod(MonoClass* klass, const char* name, int parameterCount) {
    for (; klass; klass = mono_class_get_parent(klass)) {
        MonoMethod* method = mono_class_get_method_from_name(klass, name, parameterCount);
        // A static method of that name does not end the search; it goes on in the parent class.
        if (method && IsInstanceMethod(method)) return method;
    }
    return nullptr;
}

bool IsManagedTrue(MonoObject* object) {
    // The class is checked before unboxing, because unboxing reads the raw bytes as a boolean.
    return object && mono_object_get_class(object) == mono_get_boolean_class() && Unbox<MonoBoolean>(object) != 0;
}

uint32_t GetMonoFieldOffset(MonoClass* klass, const char* name) {
    return mono_field_get_offset(mono_class_get_field_from_name(klass, name));
}

}  // namespace vexil
