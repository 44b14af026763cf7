/*
 * Wraps an engine object in an editable tree of fields. The object's type tree gives the layout
 * and its write pass the first values; committing reads the edited bytes back into the object.
 * Setting a script swaps in the layout of that script, which is worked out for its first instance
 * and shared by the rest. A set owns the drafts by instance ID and follows references through
 * their fields, so edits count there even before they are committed.
 */
#include "tools/builder/Draft.h"

#include <algorithm>
#include <set>
#include <stdexcept>

#include "engine/assets/TransferUtility.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/scripts/MonoScript.h"

namespace vexil {
namespace {

Object& CreateWithDefaults(ClassID classID) {
    Object* object = Object::CreateObjectOfClass(classID);
    if (!object) throw std::runtime_error("the engine has no class with ID " + std::to_string(int(classID)));
    object->Reset();
    return *object;
}

std::shared_ptr<const TypeTree> DescribeFields(Object& object) {
    TypeTree type;
    GenerateTypeTree(object, type);
    return std::make_shared<const TypeTree>(std::move(type));
}

// With spare elements written, an array of script objects ends in one element more than it holds,
// from which new ones can be copied. The fields put it aside so that it does not count as content.
Field ReadFieldsWithSpares(Object& object, const TypeTree& type) {
    std::vector<uint8_t> bytes;
    MemoryCacher cache(bytes);
    BinaryWriteTransfer transfer(cache, kTransferSpareElements);
    object.VirtualTransferWrite(transfer);
    transfer.CompleteWriting();

    Field fields(type);
    fields.FromBytes(bytes);
    fields.SetSparesAside();
    return fields;
}

}  // namespace

Draft::Draft(ClassID classID) : m_Object(CreateWithDefaults(classID)), m_Type(DescribeFields(m_Object)) {
    TakeFieldsFromObject();
}

void Draft::SetScript(const Draft& script) {
    // Kept by position, since the script may have an "m_Name" of its own.
    const Field& nameField = m_Fields["m_Name"];
    const auto position = static_cast<size_t>(&nameField - m_Fields.GetMembers().data());
    // Copied out as bytes, because the member is gone once `m_Fields` is replaced below.
    const std::vector<uint8_t> name = nameField.ToBytes();
    static_cast<MonoBehaviour&>(m_Object).SetScript(ObjectCast<MonoScript>(&script.GetObject()));
    // Only the first component of a script pays for this; later ones share the layout and copy the
    // fields.
    if (!script.m_InstanceType) {
        script.m_InstanceType = DescribeFields(m_Object);
        script.m_InstanceFields = ReadFieldsWithSpares(m_Object, *script.m_InstanceType);
    }
    m_Type = script.m_InstanceType;
    m_Fields = *script.m_InstanceFields;
    // The copied fields bring the spare elements, but also the values of the first instance, so
    // the values are read again from this object.
    TakeFieldsFromObject();
    m_Fields.GetMembers()[position].FromBytes(name);
    scriptClasses = script.scriptClasses;
    // Taken once the name is back, so that the name alone does not look like a later edit.
    m_ScriptDefaults = m_Fields.ToBytes();
}

const std::string& Draft::GetClassName() const {
    const bool isInstance = m_Object.GetClassID() == ClassID::kMonoBehaviour && !scriptClasses.empty();
    return isInstance ? scriptClasses.front() : m_Object.GetClassName();
}

bool Draft::IsA(std::string_view className) const {
    if (m_Object.GetClassID() == ClassID::kMonoBehaviour && std::ranges::count(scriptClasses, className)) return true;
    return m_Object.IsDerivedFrom(Object::ClassNameToID(className));
}

void Draft::Commit() {
    ReadObjectFromVector(m_Object, m_Fields.ToBytes());
}

void Draft::TakeFieldsFromObject() {
    std::vector<uint8_t> bytes;
    WriteObjectToVector(m_Object, bytes);
    m_Fields.FromBytes(bytes);
}

std::vector<std::string> Draft::FindFrozenFields() {
    if (m_ScriptDefaults.empty()) return {};
    const auto parse = [this](std::span<const uint8_t> bytes) {
        Field fields(*m_Type);
        fields.FromBytes(bytes);
        return fields;
    };
    const auto makeInstance = [&] {
        static_cast<MonoBehaviour&>(m_Object).CreateScriptInstance();
        std::vector<uint8_t> bytes;
        WriteObjectToVector(m_Object, bytes);
        return parse(bytes);
    };
    const Field defaults = parse(m_ScriptDefaults);
    // Unlike the defaults, both find what they load from the resources.
    const Field one = makeInstance();
    const Field other = makeInstance();

    std::vector<std::string> names;
    for (size_t i = 0; i < m_Fields.GetMembers().size(); ++i) {
        const auto differ = [i](const Field& a, const Field& b) {
            return a.GetMembers()[i].ToBytes() != b.GetMembers()[i].ToBytes();
        };
        // A field is reported if it still has its default and two fresh instances disagree on it.
        // Say the default is 3 and the instances draw 7 and 5: left at 3 the field is reported,
        // set to 4 it is not.
        if (!differ(m_Fields, defaults) && differ(one, other)) names.push_back(one.GetMembers()[i].GetType().name);
    }
    return names;
}

ClassID FindConcreteClass(const std::string& name, ClassID base) {
    const ClassID id = Object::ClassNameToID(name);
    // A class that is not below `base` fails before its class info is looked up.
    return Object::IsClassDerivedFrom(id, base) && !Object::GetClassInfo(id)->isAbstract ? id : ClassID::kUndefined;
}

Draft& DraftSet::Create(ClassID classID) {
    auto draft = std::make_unique<Draft>(classID);
    const InstanceID id = draft->GetObject().GetInstanceID();
    return *(m_Drafts[id] = std::move(draft));
}

std::vector<Draft*> DraftSet::CollectReachable(const std::vector<Draft*>& roots) const {
    std::vector<InstanceID> unvisited;
    for (const Draft* root : roots) unvisited.push_back(root->GetObject().GetInstanceID());

    std::set<InstanceID, std::greater<>> reached;  // The IDs of new objects count down.
    while (!unvisited.empty()) {
        const InstanceID id = unvisited.back();
        unvisited.pop_back();
        // The insertion tells whether the ID is new, so objects that refer to each other in a
        // circle are visited once. An ID without a draft makes `Get` throw.
        if (reached.insert(id).second) Get(id).GetFields().CollectReferences(unvisited);
    }

    std::vector<Draft*> drafts;
    for (const InstanceID id : reached) drafts.push_back(&Get(id));
    return drafts;
}

}  // namespace vexil
