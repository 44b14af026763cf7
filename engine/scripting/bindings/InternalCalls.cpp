#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {
namespace {

InternalCalls::Registry gRegistry;

}  // namespace

const InternalCalls::Registry& InternalCalls::GetRegistry() {
    return gRegistry;
}

void InternalCalls::Register(const std::string& member, const void* function, std::span<const BoundValue> values) {
    mono_add_internal_call(gRegistry.insert_or_assign(m_Prefix + member, values).first->first.c_str(), function);
}

}  // namespace vexil
