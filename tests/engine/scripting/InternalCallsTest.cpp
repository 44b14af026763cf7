#include "engine/scripting/bindings/InternalCalls.h"

#include <gmock/gmock.h>
#include <mono/metadata/tokentype.h>

#include "base/text/Strings.h"
#include "engine/player/Modules.h"
#include "engine/render/camera/Camera.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "tests/support/ScriptTestEngine.h"

namespace vexil {
namespace {

using enum BoundValue::Kind;

std::vector<MonoMethod*> ListDeclaredCalls() {
    std::vector<MonoMethod*> calls;
    for (int row = 1; row <= mono_image_get_table_rows(GetEngineImage(), MONO_TABLE_METHOD); ++row) {
        MonoMethod* method = mono_get_method(GetEngineImage(), MONO_TOKEN_METHOD_DEF | row, nullptr);
        uint32_t implementation = 0;
        mono_method_get_flags(method, &implementation);
        if (implementation & MONO_METHOD_IMPL_ATTR_INTERNAL_CALL) calls.push_back(method);
    }
    return calls;
}

std::string GetFullName(MonoMethod* method) {
    MonoClass* klass = mono_method_get_class(method);
    return Format("%s.%s::%s", mono_class_get_namespace(klass), mono_class_get_name(klass),
                  mono_method_get_name(method));
}

/// The result, then the receiver if there is one, then the parameters.
std::vector<MonoType*> ListDeclaredTypes(MonoMethod* method) {
    MonoMethodSignature* signature = mono_method_signature(method);
    std::vector<MonoType*> types = {mono_signature_get_return_type(signature)};
    if (IsInstanceMethod(method)) {
        MonoClass* klass = mono_method_get_class(method);
        types.push_back(mono_class_is_valuetype(klass) ? mono_class_get_byref_type(klass) : mono_class_get_type(klass));
    }
    void* iterator = nullptr;
    while (MonoType* parameter = mono_signature_get_params(signature, &iterator)) types.push_back(parameter);
    return types;
}

BoundValue Describe(MonoType* type) {
    if (mono_type_is_void(type)) return {};
    MonoClass* klass = mono_class_from_mono_type(type);
    const auto size = static_cast<size_t>(mono_class_array_element_size(klass));
    if (mono_type_is_byref(type)) return {kAddress, size};
    if (mono_type_is_struct(type)) return {kStructure, size};
    if (klass == mono_get_single_class() || klass == mono_get_double_class()) return {kFloat, size};
    if (klass == mono_get_intptr_class()) return {kPointer};
    if (mono_class_is_valuetype(klass)) return {kInteger, size};
    if (klass == mono_get_string_class()) return {kText};
    if (mono_class_get_rank(klass) == 1) return {kArray, static_cast<size_t>(mono_array_element_size(klass))};
    if (klass == mono_get_array_class()) return {kArray};
    if (std::string_view(mono_class_get_name(klass)) == "Type") return {kType};
    if (IsSubclassOf(klass, GetCommonClasses().object)) return {kEngineObject, 0, GetNativeClassIDOfScriptClass(klass)};
    return {kManagedObject};
}

bool Fits(const BoundValue& bound, MonoType* type, bool isResult) {
    const BoundValue declared = Describe(type);
    if (bound.kind == kManagedObject) return mono_type_is_reference(type) && !mono_type_is_byref(type);
    if (bound.kind == kAddress && declared.kind == kPointer) return true;
    if (bound.kind != declared.kind || (bound.size != 0 && bound.size != declared.size)) return false;

    // An argument is cast without a test. A result may be known to the binding only by a base class.
    return bound.kind != kEngineObject || Object::IsClassDerivedFrom(declared.classID, bound.classID) ||
           (isResult && Object::IsClassDerivedFrom(bound.classID, declared.classID));
}

TEST(InternalCalls, EachIsBoundOnceAndAsItIsDeclared) {
    ScriptTestEngine engine(RegisterUsedClasses);
    InternalCalls::Registry undeclared = InternalCalls::GetRegistry();
    for (MonoMethod* method : ListDeclaredCalls()) {
        SCOPED_TRACE(GetFullName(method));
        // A call is bound by its name alone, so a second declaration of one name counts as unbound too.
        const auto binding = undeclared.extract(GetFullName(method));
        if (!binding) {
            ADD_FAILURE() << "not bound";
            continue;
        }
        const std::span<const BoundValue> bound = binding.mapped();
        const std::vector<MonoType*> types = ListDeclaredTypes(method);

        EXPECT_EQ(bound.size(), types.size());
        for (size_t i = 0; i < std::min(bound.size(), types.size()); ++i) {
            EXPECT_TRUE(Fits(bound[i], types[i], i == 0)) << "value " << i << " is " << mono_type_get_name(types[i]);
        }
    }
    for (const auto& [name, values] : undeclared) ADD_FAILURE() << name << " is not declared";
}

TEST(InternalCalls, AComponentWithoutAPlaceRaises) {
    ScriptTestEngine engine(RegisterUsedClasses);
    Camera& camera = CreateObject<Camera>();
    MonoObject* wrapper = GetOrCreateScriptWrapper(&camera);
    CallMethodByName(wrapper, "get_fieldOfView");
    EXPECT_TRUE(engine.log.Contains("VexilException: The component is not attached to any game object!"));

    CreateObject<GameObject>().AttachComponent(camera);
    CallMethodByName(wrapper, "get_fieldOfView");
    EXPECT_TRUE(engine.log.Contains("VexilException: The component's game object has no transform!"));
}

}  // namespace
}  // namespace vexil
