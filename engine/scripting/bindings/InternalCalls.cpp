#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {
namespace {

std::set<std::string> gRegisteredNames;

}  // namespace

const std::set<std::string>& InternalCalls::GetRegisteredNames() {
    return gRegisteredNames;
}

void InternalCalls::Register(const std::string& member, const void* function) {
    mono_add_internal_call(gRegisteredNames.insert(m_Prefix + member).first->c_str(), function);
}

}  // namespace vexil
