/*
 * Keeps the run-time table of classes: their callbacks, their descriptions and a bit matrix that
 * answers derivation queries in one lookup. Callbacks are filed first; running the register
 * callbacks can then fill the class maps, after which the matrix is built from the base pointers.
 * Queries about derivation depend on that last step, while lookups by ID or name work as soon as a
 * class is registered. Cleanup empties the whole registry, callbacks included.
 */
#include <map>

#include "base/Log.h"
#include "base/containers/DynamicBitSet.h"
#include "base/text/Strings.h"
#include "engine/object/Object.h"

namespace vexil {
namespace {

struct ClassCallbacks {
    Object::ClassCallback doRegister;
    Object::ClassCallback initialize;
    Object::ClassCallback cleanup;
};

struct ClassRegistry {
    std::map<ClassID, ClassCallbacks> callbacks;
    std::map<ClassID, ClassInfo> classes;
    std::map<std::string, ClassID, std::less<>> idsByName;
    size_t maxClassID = 0;  ///< As announced; 0 leaves it to the highest registered class.

    /// Bit (derived * matrixSide + base) is set when `derived` is `base` or derives from it.
    DynamicBitSet derivationMatrix;
    size_t matrixSide = 0;
};

ClassRegistry gRegistry;

/// Negative IDs become huge, so that one comparison rejects every ID outside the table.
size_t ToIndex(ClassID id) {
    return static_cast<uint32_t>(id);
}

void BuildDerivationMatrix() {
    // The map is sorted, so its last key is the highest ID. A highest ID of 114 needs a side of
    // 115.
    const size_t needed = gRegistry.classes.empty() ? 0 : ToIndex(gRegistry.classes.rbegin()->first) + 1;
    if (gRegistry.maxClassID != 0 && gRegistry.maxClassID < needed) {
        const ClassInfo& last = gRegistry.classes.rbegin()->second;
        LogError(Format("ms_MaxClassID < (--gRTTI.end ())->first + 1: the ID of %s must be below %zu",
                        last.name.c_str(), gRegistry.maxClassID));
    }
    // A limit announced too low is logged but does not shrink the matrix, since the loop below
    // would then set bits outside it.
    const size_t side = std::max(gRegistry.maxClassID, needed);
    gRegistry.matrixSide = side;
    gRegistry.derivationMatrix = DynamicBitSet(side * side);
    for (const auto& [id, info] : gRegistry.classes) {
        // The walk starts at the class itself, so every class counts as derived from itself. With
        // a side of 10, class 3 with base 1 sets bits 33 and 31.
        for (const ClassInfo* base = &info; base; base = base->base) {
            gRegistry.derivationMatrix.set(ToIndex(id) * side + ToIndex(base->classID));
        }
    }
}

void RunCallbacks(Object::ClassCallback ClassCallbacks::* which) {
    for (const auto& [id, callbacks] : gRegistry.callbacks) {
        if (callbacks.*which) (callbacks.*which)();
    }
}

}  // namespace

void Object::SetMaxClassID(int count) {
    gRegistry.maxClassID = count;
}

void Object::RegisterClassCallbacks(ClassID id, ClassCallback doRegister, ClassCallback initialize,
                                    ClassCallback cleanup) {
    // A duplicate ID still replaces the earlier callbacks; the error is logged afterwards.
    const bool isNew = gRegistry.callbacks.insert_or_assign(id, ClassCallbacks{doRegister, initialize, cleanup}).second;
    if (!isNew) {
        DebugLog(Format("ClassID: %d is already registered. ClassID's have to be unique", static_cast<int>(id)),
                 kLogFatalError);
    }
}

Object::ClassCallback Object::GetRegisterCallback(ClassID id) {
    const auto found = gRegistry.callbacks.find(id);
    return found == gRegistry.callbacks.end() ? nullptr : found->second.doRegister;
}

void Object::RegisterClass(ClassID id, ClassID base, std::string_view name, size_t size, ClassInfo::Factory factory,
                           bool isAbstract) {
    if (GetClassInfo(id)) return;
    // The base has to be registered before its subclasses, or the stored pointer is null and the
    // chain ends here. Map nodes do not move, so the pointer stays valid as more classes are
    // added.
    gRegistry.classes.emplace(id, ClassInfo{GetClassInfo(base), factory, id, std::string(name), size, isAbstract});
    gRegistry.idsByName.emplace(name, id);
}

void Object::RegisterAllClassesAndBuildMatrix() {
    RunCallbacks(&ClassCallbacks::doRegister);
    BuildDerivationMatrix();
}

void Object::InitializeAllClasses() {
    RunCallbacks(&ClassCallbacks::initialize);
}

void Object::CleanupAllClasses() {
    RunCallbacks(&ClassCallbacks::cleanup);
    // Comes after the callbacks, which can therefore still look classes up.
    gRegistry = {};
}

const ClassInfo* Object::GetClassInfo(ClassID id) {
    const auto found = gRegistry.classes.find(id);
    return found == gRegistry.classes.end() ? nullptr : &found->second;
}

ClassID Object::GetBaseClassID(ClassID id) {
    const ClassInfo* info = GetClassInfo(id);
    // An unknown class and one without a base both give the root ID.
    return info && info->base ? info->base->classID : ClassID::kObject;
}

const std::string& Object::ClassIDToName(ClassID id) {
    static const std::string kUnknown;
    const ClassInfo* info = GetClassInfo(id);
    return info ? info->name : kUnknown;
}

ClassID Object::ClassNameToID(std::string_view name) {
    const auto found = gRegistry.idsByName.find(name);
    return found == gRegistry.idsByName.end() ? ClassID::kUndefined : found->second;
}

bool Object::IsClassDerivedFrom(ClassID derived, ClassID base) {
    const size_t side = gRegistry.matrixSide;
    // Until the matrix is built its side is 0, so every query answers false.
    if (ToIndex(derived) >= side || ToIndex(base) >= side) return false;
    return gRegistry.derivationMatrix.test(ToIndex(derived) * side + ToIndex(base));
}

std::vector<ClassID> Object::FindDerivedClasses(ClassID base, bool onlyNonAbstract) {
    std::vector<ClassID> derived;
    for (const auto& [id, info] : gRegistry.classes) {
        if (onlyNonAbstract && info.isAbstract) continue;
        // The base itself is in the result too, unless it is abstract and those are left out.
        if (IsClassDerivedFrom(id, base)) derived.push_back(id);
    }
    return derived;
}

}  // namespace vexil
