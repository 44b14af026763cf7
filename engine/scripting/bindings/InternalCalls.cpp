/*
 * Keeps the one registry of bound calls and passes each function on to Mono under the same full
 * name. It also words the errors for calls made at a wrong time, with names as scripts know them.
 */
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {
namespace {

InternalCalls::Registry gRegistry;

/// "VexilEngine.Object::get_name" as a script writes it.
std::string GetNameInScripts(std::string_view fullName) {
    // Without a dot, `npos + 1` wraps to 0 and nothing is cut, as for "Film::Show".
    fullName.remove_prefix(fullName.find('.') + 1);
    const size_t separator = fullName.find("::");
    std::string_view member = fullName.substr(separator + 2);
    for (const std::string_view prefix : {"INTERNAL_CALL_", "INTERNAL_", "Internal_", "get_", "set_"}) {
        // The loop goes on after a match, so "INTERNAL_get_position" loses both prefixes and
        // becomes "position".
        if (member.starts_with(prefix)) member.remove_prefix(prefix.size());
    }
    const std::string className(fullName.substr(0, separator));
    return member == ".ctor" ? "new " + className : className + "." + std::string(member);
}

}  // namespace

void RefuseCall(const std::string& fullName) {
    const std::string name = GetNameInScripts(fullName);
    if (!ScriptReading::IsUnderWay()) RaiseVexilException("%s can only be used on the main thread.", name.c_str());
    RaiseVexilException(
        "%s cannot be used in the constructor or a field initializer of a script, because that runs while the script "
        "is being read. Use it in Awake or Start instead.",
        name.c_str());
}

InternalCalls::InternalCalls(const std::string& className, const std::string& nameSpace)
    : m_Prefix(nameSpace + className + "::") {}

const InternalCalls::Registry& InternalCalls::GetRegistry() {
    return gRegistry;
}

const std::string& InternalCalls::Register(const std::string& member, const void* function,
                                           std::span<const BoundValue> values) {
    // A map's nodes don't move, so callers may keep the address of the name. Binding a name again
    // replaces its values.
    const std::string& name = gRegistry.insert_or_assign(m_Prefix + member, values).first->first;
    mono_add_internal_call(name.c_str(), function);
    return name;
}

}  // namespace vexil
