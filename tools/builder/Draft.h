#pragma once

#include <map>
#include <memory>
#include <optional>

#include "engine/object/PPtr.h"
#include "tools/builder/Field.h"

namespace vexil {

/// An engine object in the making. It starts with the defaults of its class, its fields are edited by name, and
/// `Commit` hands them to the object through its read pass, without awakening it.
class Draft {
public:
    explicit Draft(ClassID classID);
    Draft(const Draft&) = delete;
    Draft& operator=(const Draft&) = delete;

    Object& GetObject() const { return m_Object; }
    PPtr<Object> GetReference() const { return &m_Object; }

    Field& GetFields() { return m_Fields; }
    Field& operator[](std::string_view path) { return m_Fields[path]; }

    /// Turns a script component into an instance of `script`, with that class's fields and their initial values.
    void SetScript(const Draft& script);

    /// Of a script asset or component: the managed class and its bases, most derived first.
    std::vector<std::string> scriptClasses;

    /// The script class if there is one, else the engine class.
    const std::string& GetClassName() const;

    /// Whether a field of the named engine or script class can refer to this object.
    bool IsA(std::string_view className) const;

    void Commit();

    /// The opposite of `Commit`, for after the object itself was changed.
    void TakeFieldsFromObject();

    /// A script's fields that nobody has set, but whose initial value is another for each instance, such as a random
    /// number. In the game they will never change. Replaces the object's script instance, so the object must be stored.
    std::vector<std::string> FindFrozenFields();

private:
    Object& m_Object;
    std::shared_ptr<const TypeTree> m_Type;
    Field m_Fields{*m_Type};
    std::vector<uint8_t> m_ScriptDefaults;  ///< The fields as `SetScript` has left them.
    /// Of a script: the layout that its instances share. Where classes hold lists of each other, it takes megabytes.
    mutable std::shared_ptr<const TypeTree> m_InstanceType;
    mutable std::optional<Field> m_InstanceFields;  ///< Their arrays know what a new element holds.
};

/// The ID of the class `name` if that lies below `base` and can be created; else `kUndefined`.
ClassID FindConcreteClass(const std::string& name, ClassID base);

/// All drafts of one build.
class DraftSet {
public:
    /// Throws if the engine has no such class.
    Draft& Create(ClassID classID);

    Draft& Get(InstanceID id) const { return *m_Drafts.at(id); }

    /// `roots` and all that they refer to, directly or not, in the order they were created.
    std::vector<Draft*> CollectReachable(const std::vector<Draft*>& roots) const;

private:
    std::map<InstanceID, std::unique_ptr<Draft>> m_Drafts;
};

}  // namespace vexil
