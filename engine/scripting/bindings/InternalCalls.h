#pragma once

#include <functional>
#include <map>

#include "engine/scripting/bindings/BoundValue.h"
#include "engine/scripting/runtime/ScriptLogCallback.h"
#include "engine/scripting/runtime/ScriptReading.h"
#include "engine/scripting/runtime/StackGuard.h"

namespace vexil {

/// Throws, because the script that calls is still being read, or is not on the main thread. `fullName` is that of the
/// internal call.
[[noreturn]] void RefuseCall(const std::string& fullName);

/// The parameters of a function, member function or lambda, with the receiver of a member function first.
template <class Function>
struct Signature : Signature<decltype(+Function{})> {};

template <class R, class... Parameters>
struct Signature<R (*)(Parameters...)> {
    using Result = R;

    /// The name of a call that is for the main thread, and not for scripts that are being read; null for others.
    template <auto Body>
    static inline const std::string* closedCall = nullptr;

    /// What the runtime calls: converts the arguments, runs `Body` and turns a C++ exception into a managed one.
    template <auto Body>
    static auto Call(typename Parameter<Parameters>::Managed... arguments) noexcept {
        const auto run = [&] {
            if constexpr (std::is_void_v<R>) {
                std::invoke(Body, Parameter<Parameters>::From(arguments)...);
            } else {
                return ToManaged(std::invoke(Body, Parameter<Parameters>::From(arguments)...));
            }
        };
        try {
            const LogDelivery delivery;
            if (IsStackTooFullForInternalCall()) [[unlikely]]
                RaiseStackOverflowException();
            if (!ScriptReading::IsSceneOpen() && closedCall<Body>) [[unlikely]]
                RefuseCall(*closedCall<Body>);
            return run();
        } catch (const std::exception& exception) {
            SetPendingScriptException(exception);
            return decltype(run())();
        }
    }

    /// The getter `Body` with an `out` parameter in place of its result.
    template <auto Body>
    static void StoreResult(Parameters... arguments, std::remove_cvref_t<R>* result) {
        *result = std::invoke(Body, arguments...);
    }

    /// The result, then the parameters.
    static constexpr BoundValue kValues[] = {DescribeResult<R>(), DescribeParameter<Parameters>()...};
    static constexpr bool kHandlesValueType = ValueType<R> || (ValueType<Parameters> || ...);
};

template <class R, class Class, class... Parameters>
struct Signature<R (Class::*)(Parameters...)> : Signature<R (*)(Class&, Parameters...)> {};

template <class R, class Class, class... Parameters>
struct Signature<R (Class::*)(Parameters...) const> : Signature<R (*)(const Class&, Parameters...)> {};

/// Binds the internal calls of one class of the scripting API. See Marshalling.h for the types that can cross over,
/// and ScriptException.h for how to fail.
///
///     InternalCalls calls("Transform");
///     calls.Add<&Transform::GetRoot>("get_root");
///     calls.AddProperty<&Transform::GetPosition, &Transform::SetPosition>("position");
///     calls.Add("DetachChildren", [](Transform& self) { ... });
class InternalCalls {
public:
    explicit InternalCalls(const std::string& className, const std::string& nameSpace = "VexilEngine.");

    /// Opens the calls that are bound from here on to all threads, and to the constructors of scripts that are being
    /// read. These may run on the loading thread, and in the data builder, where there is no game.
    void AllowInConstructors() { m_IsAllowedInConstructors = true; }

    /// Binds a function or member function.
    template <auto Body>
    void Add(const std::string& member) {
        using Bound = Signature<decltype(Body)>;
        const std::string& name =
            Register(member, reinterpret_cast<const void*>(&Bound::template Call<Body>), Bound::kValues);
        Bound::template closedCall<Body> = m_IsAllowedInConstructors ? nullptr : &name;
    }

    /// Binds a lambda that captures nothing.
    template <class Lambda>
    void Add(const std::string& member, Lambda) {
        Add<Lambda{}>(member);
    }

    /// Binds "get_name", or for a structure "INTERNAL_get_name" with an `out` parameter.
    template <auto Getter>
    void AddGetter(const std::string& name) {
        using Getting = Signature<decltype(Getter)>;
        if constexpr (Getting::kHandlesValueType) {
            Add<&Getting::template StoreResult<Getter>>("INTERNAL_get_" + name);
        } else {
            Add<Getter>("get_" + name);
        }
    }

    /// Binds "set_name", or for a structure "INTERNAL_set_name" with a `ref` parameter.
    template <auto Setter>
    void AddSetter(const std::string& name) {
        Add<Setter>((Signature<decltype(Setter)>::kHandlesValueType ? "INTERNAL_set_" : "set_") + name);
    }

    template <auto Getter, auto Setter>
    void AddProperty(const std::string& name) {
        AddGetter<Getter>(name);
        AddSetter<Setter>(name);
    }

    /// The result and parameters of every call that has been bound, by its full name.
    using Registry = std::map<std::string, std::span<const BoundValue>>;
    static const Registry& GetRegistry();

private:
    /// Answers the full name, which stays where it is.
    const std::string& Register(const std::string& member, const void* function, std::span<const BoundValue> values);

    std::string m_Prefix;
    bool m_IsAllowedInConstructors = false;
};

}  // namespace vexil
