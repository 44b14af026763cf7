#include "engine/assets/files/StoredLayout.h"

#include <map>
#include <sstream>

#include "base/text/Strings.h"
#include "engine/assets/TransferUtility.h"
#include "engine/assets/loading/PreloadHooks.h"
#include "engine/transfer/TypeTree.h"

namespace vexil {
namespace {

constexpr std::string_view kMark = "layout";

/// FNV-1a, which gives the same number on every machine.
class Hash {
public:
    void Add(std::string_view text) {
        for (const char c : text) AddByte(static_cast<uint8_t>(c));
        AddByte(0);
    }
    void Add(int32_t number) { Add(std::to_string(number)); }
    uint32_t Get() const { return m_Value; }

private:
    void AddByte(uint8_t byte) { m_Value = (m_Value ^ byte) * 16777619u; }

    uint32_t m_Value = 2166136261u;
};

void AddFields(const TypeTree& node, Hash& hash) {
    for (const TypeTree& field : node.children) {
        hash.Add(field.type);
        hash.Add(field.name);
        hash.Add(field.byteSize);
        hash.Add(field.version);
        hash.Add((field.metaFlags & kMetaAlignAfter) != 0);
        AddFields(field, hash);
        hash.Add("end");
    }
}

uint32_t ComputeLayout(ClassID id) {
    // A second manager would disturb the one that is at work.
    const bool isManager = Object::IsClassDerivedFrom(id, ClassID::kGameManager);
    const std::vector<Object*> living = isManager ? Object::FindObjectsOfClass(id) : std::vector<Object*>();
    // With an ID of its own and for another thread, an object stays out of the instance-ID map.
    constexpr InstanceID kUnusedID = 1;
    Object* sample = living.empty() ? Object::CreateObjectOfClass(id, kUnusedID, nullptr, CreationMode::kOtherThread)
                                    : living.front();
    TypeTree tree;
    GenerateTypeTree(*sample, tree);
    if (living.empty()) Object::DeleteWithAllocator(sample);

    Hash hash;
    AddFields(tree, hash);
    return hash.Get();
}

/// 0 for a class that has no objects.
uint32_t GetLayout(ClassID id) {
    static std::map<ClassInfo::Factory, uint32_t> layouts;
    const ObjectMapLock lock;  // Also guards the map: samples need this lock, and some callers hold it already.
    const ClassInfo* info = Object::GetClassInfo(id);
    if (!info || !info->factory) return 0;
    if (!layouts.contains(info->factory)) {
        // All at once, while the main thread opens the first file: samples must not end on the loading thread.
        for (const ClassID other : Object::FindDerivedClasses(ClassID::kObject, true)) {
            const ClassInfo::Factory factory = Object::GetClassInfo(other)->factory;
            if (!layouts.contains(factory)) layouts[factory] = ComputeLayout(other);
        }
    }
    return layouts[info->factory];
}

/// 0 for a script that is not loaded.
uint32_t GetScriptLayout(const std::string& className) {
    const std::optional<std::string> fields = GetPreloadHooks().describeScriptFields(className);
    if (!fields) return 0;
    Hash hash;
    hash.Add(*fields);
    return hash.Get();
}

}  // namespace

std::string DescribeStoredLayouts(const std::set<ClassID>& classes, const std::set<std::string>& scripts) {
    std::string description(kMark);
    for (const ClassID id : classes) description += Format(" %d:%x", static_cast<int>(id), GetLayout(id));
    for (const std::string& script : scripts) {
        if (const uint32_t layout = GetScriptLayout(script)) description += Format(" %s:%x", script.c_str(), layout);
    }
    return description;
}

std::string FindChangedClass(const std::string& description) {
    std::istringstream words(description);
    std::string word;
    if (!(words >> word) || word != kMark) return {};
    while (words >> word) {
        const size_t colon = word.rfind(':');
        uint32_t stored = 0;
        if (colon == std::string::npos || std::sscanf(&word[colon], ":%x", &stored) != 1) continue;

        const std::string name = word.substr(0, colon);
        int id = 0;
        const bool isScript = std::sscanf(name.c_str(), "%d", &id) != 1;
        const uint32_t layout = isScript ? GetScriptLayout(name) : GetLayout(ClassID{id});
        if (layout != 0 && layout != stored) return isScript ? name : Object::ClassIDToName(ClassID{id});
    }
    return {};
}

}  // namespace vexil
