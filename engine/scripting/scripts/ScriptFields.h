#pragma once

#include <string>

#include "engine/scripting/runtime/Mono.h"

namespace vexil {

/// Runs a transfer pass over the stored fields of a script instance: those of its most distant base first, and within
/// a class in the order of declaration. Defined for the four passes.
///
/// A field is stored if it is public or marked as serialized, is neither static nor read-only, and holds a boolean,
/// byte, int, float, double, string, enumeration, engine value type, curve, engine object or serializable class of the
/// scripts, or an array or list of one of these but doubles and curves.
///
/// Files hold no null: in their passes, null lists, curves and nested objects become new ones.
template <class Pass>
void TransferScriptInstance(Pass& transfer, MonoObject* instance, MonoClass* klass);

/// The first stored field by which two instances hold the same object, which reading either would change; else null.
const char* FindSharedField(MonoObject* one, MonoObject* other);

/// Lists the names and stored forms of those fields, without an instance and for any thread.
std::string DescribeStoredFields(MonoClass* klass);

}  // namespace vexil
