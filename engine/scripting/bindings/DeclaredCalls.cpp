/*
 * Compares the internal calls that a managed image declares with the C++ functions bound under
 * their names, and puts a throwing stub in place of those that don't match. `RefuseMisfits` takes
 * the calls from the image's method table, and `DescribeMisfit` looks each one up in the registry
 * of `InternalCalls` and compares the types in order. `Refuse` works out the message only when a
 * script makes the call. Bindings must be registered before `RefuseMisfits` runs, or their calls
 * count as unbound.
 */
#include "engine/scripting/bindings/DeclaredCalls.h"

#include <mono/metadata/debug-helpers.h>
#include <mono/metadata/row-indexes.h>
#include <mono/metadata/tokentype.h>

#include "base/text/Strings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/runtime/CommonClasses.h"

namespace vexil {
namespace {

using enum BoundValue::Kind;

// The recursion ends at the outermost class, the only one whose namespace is used: `Inner` within
// `Outer` of namespace `A` gives "A.Outer/Inner".
std::string GetFullClassName(MonoClass* klass) {
    const std::string name = mono_class_get_name(klass);
    if (MonoClass* outer = mono_class_get_nesting_type(klass)) return GetFullClassName(outer) + "/" + name;
    const std::string nameSpace = mono_class_get_namespace(klass);
    return nameSpace.empty() ? name : nameSpace + "." + name;
}

/// The result, then the receiver if there is one, then the parameters.
std::vector<MonoType*> ListDeclaredTypes(MonoMethod* call) {
    MonoMethodSignature* signature = mono_method_signature(call);
    std::vector<MonoType*> types = {mono_signature_get_return_type(signature)};
    if (IsInstanceMethod(call)) {
        MonoClass* klass = mono_method_get_class(call);
        // A method of a structure receives its address, so the receiver counts as a `ref`.
        types.push_back(mono_class_is_valuetype(klass) ? mono_class_get_byref_type(klass) : mono_class_get_type(klass));
    }
    // Mono keeps its place in `iterator`, which must start as null. A null type ends the list.
    void* iterator = nullptr;
    while (MonoType* parameter = mono_signature_get_params(signature, &iterator)) types.push_back(parameter);
    return types;
}

// The order of the tests matters: `float`, `double` and `IntPtr` are value types too, and would
// pass for integers if that test came first. Enumerations, `bool` and `char` do end up there.
BoundValue Describe(MonoType* type) {
    if (mono_type_is_void(type)) return {};
    MonoClass* klass = mono_class_from_mono_type(type);
    // The size within an array is a value type's own size, but only that of a pointer for a class.
    const auto size = static_cast<size_t>(mono_class_array_element_size(klass));
    if (mono_type_is_byref(type)) return {kAddress, size};
    if (mono_type_is_struct(type)) return {kStructure, size};
    if (klass == mono_get_single_class() || klass == mono_get_double_class()) return {kFloat, size};
    if (klass == mono_get_intptr_class()) return {kPointer};
    if (mono_class_is_valuetype(klass)) return {kInteger, size};
    if (klass == mono_get_string_class()) return {kText};
    if (mono_class_get_rank(klass) == 1) return {kArray, static_cast<size_t>(mono_array_element_size(klass))};
    // `System.Array` has no rank and tells nothing of its elements. Its size stays 0, so an array
    // binding with a known element size doesn't fit it.
    if (klass == mono_get_array_class()) return {kArray};
    if (std::string_view(mono_class_get_name(klass)) == "Type") return {kType};
    if (IsSubclassOf(klass, GetCommonClasses().object)) return {kEngineObject, 0, GetNativeClassIDOfScriptClass(klass)};
    return {kManagedObject};
}

bool Fits(const BoundValue& bound, MonoType* type, bool isResult) {
    const BoundValue declared = Describe(type);
    // Any reference will do here, strings and arrays included, but not a `ref` to one.
    if (bound.kind == kManagedObject) return mono_type_is_reference(type) && !mono_type_is_byref(type);
    if (bound.kind == kAddress && declared.kind == kPointer) return true;
    // A bound size of 0 leaves the size open. Otherwise it must be equal: an integer of 4 bytes
    // fits an `int` or an enumeration based on it, but not a `long` of 8.
    if (bound.kind != declared.kind || (bound.size != 0 && bound.size != declared.size)) return false;
    // Nothing is known of a class that the program does without.
    if (bound.kind != kEngineObject || !Object::GetClassInfo(bound.classID)) return true;

    // An argument is cast without a test. A result may be known to the binding only by a base class.
    return Object::IsClassDerivedFrom(declared.classID, bound.classID) ||
           (isResult && Object::IsClassDerivedFrom(bound.classID, declared.classID));
}

/// As a script writes it.
std::string GetTypeName(MonoType* type) {
    return std::string(mono_type_is_byref(type) ? "ref " : "") + mono_class_get_name(mono_class_from_mono_type(type));
}

/// The script's call of the function that runs.
MonoMethod* FindRunningCall() {
    MonoMethod* call = nullptr;
    const auto take = [](MonoMethod* method, int32_t, int32_t, mono_bool, void* first) -> mono_bool {
        *static_cast<MonoMethod**>(first) = method;
        // Ends the walk at its first frame, which is the innermost managed method.
        return true;
    };
    mono_stack_walk_no_il(take, &call);
    return call;
}

/// Takes the place of any function that a call doesn't fit.
void* Refuse() {
    try {
        // One stub serves all refused calls and is told nothing of which it stands for, so the
        // stack has to tell.
        MonoMethod* call = FindRunningCall();
        if (!ScriptReading::IsSceneOpen()) RefuseCall(GetFullCallName(call));
        RaiseVexilException("%s.%s %s", mono_class_get_name(mono_method_get_class(call)), mono_method_get_name(call),
                            DescribeMisfit(call).c_str());
    } catch (const std::exception& exception) {
        // A C++ exception must not unwind through the managed frames of the caller, so it is left
        // pending for the runtime.
        SetPendingScriptException(exception);
        return nullptr;
    }
}

}  // namespace

std::vector<MonoMethod*> ListDeclaredCalls(MonoImage* image) {
    const MonoTableInfo* methods = mono_image_get_table_info(image, MONO_TABLE_METHOD);
    std::vector<MonoMethod*> calls;
    for (int row = 0; row < mono_table_info_get_rows(methods); ++row) {
        // The runtime would take longer to tell, as it makes each method for that.
        const uint32_t flags = mono_metadata_decode_row_col(methods, row, MONO_METHOD_IMPLFLAGS);
        // Rows count from 0 here but from 1 in a token: row 0 is method 0x06000001.
        if (flags & MONO_METHOD_IMPL_ATTR_INTERNAL_CALL)
            calls.push_back(mono_get_method(image, MONO_TOKEN_METHOD_DEF | (row + 1), nullptr));
    }
    return calls;
}

// Must give the same text as the prefix and member that `InternalCalls` registers, as the registry
// is searched by it.
std::string GetFullCallName(MonoMethod* call) {
    return GetFullClassName(mono_method_get_class(call)) + "::" + mono_method_get_name(call);
}

std::string DescribeMisfit(MonoMethod* call) {
    const auto binding = InternalCalls::GetRegistry().find(GetFullCallName(call));
    if (binding == InternalCalls::GetRegistry().end()) return "has no C++ function: no file of this game binds one.";

    const std::span<const BoundValue> bound = binding->second;
    const std::vector<MonoType*> types = ListDeclaredTypes(call);
    const std::string start = "doesn't fit its C++ function: ";
    // Both lists begin with the result, which the message leaves out. An instance method with two
    // parameters has four entries and is said to take 3 values.
    if (bound.size() != types.size())
        return start + Format("that takes %zu values, not %zu.", bound.size() - 1, types.size() - 1);
    for (size_t i = 0; i < bound.size(); ++i) {
        if (Fits(bound[i], types[i], i == 0)) continue;
        // For an instance method, value 1 is the receiver and its first parameter is value 2.
        const std::string place = i == 0 ? "the result" : Format("value %zu", i);
        const bool needsReference = i > 0 && Describe(types[i]).kind == kStructure;
        return start + place + " is " + GetTypeName(types[i]) + "." +
               (needsReference ? " A structure needs `ref` or `out`." : "");
    }
    return "";
}

void RefuseMisfits(MonoImage* image) {
    for (MonoMethod* call : ListDeclaredCalls(image)) {
        if (DescribeMisfit(call).empty()) continue;
        std::string name = GetFullCallName(call);
        // Another overload may fit, so the parameters tell which one doesn't.
        if (InternalCalls::GetRegistry().contains(name)) {
            char* parameters = mono_signature_get_desc(mono_method_signature(call), /*include_namespace=*/true);
            name += Format("(%s)", parameters);
            mono_free(parameters);
        }
        // Mono looks up a name with parameters before the bare one, so a misfit overload is
        // refused while the others keep the bound function.
        mono_add_internal_call(name.c_str(), reinterpret_cast<const void*>(&Refuse));
    }
}

}  // namespace vexil
