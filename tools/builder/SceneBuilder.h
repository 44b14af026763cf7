#pragma once

#include <functional>

#include "tools/builder/ContentFolder.h"
#include "tools/builder/SceneChecks.h"
#include "tools/builder/SceneReferences.h"

namespace vexil {

/// Turns the descriptions of prefabs and levels into drafts. docs/levels.md describes them.
///
/// A description is applied on top of its templates, and naming an object or a component again goes on describing
/// the same one. Fields are set last, when everything that they may refer to exists.
class SceneBuilder {
public:
    /// Reads the folder's templates and builds its prefabs.
    SceneBuilder(AssetLibrary& assets, const ContentFolder& folder);

    /// The drafts of the level that a file describes, in load order: its managers, then its objects.
    std::vector<Draft*> BuildLevel(const SourceNode& file);

    /// Finds prefabs and assets.
    SceneReferences GetSharedReferences() { return {m_Assets, m_Prefabs, m_Prefabs}; }

private:
    using Variables = SourceNode::Variables;

    /// What `from` can name: a template, or a prefab with the variables of this copy if it is repeated.
    struct Template {
        SourceNode description;
        Variables copy{};
    };

    /// What the files of a level say of one object at its top.
    struct Layers {
        std::vector<std::pair<size_t, SourceNode>> with{};  ///< By the number of the file.
        std::vector<SourceNode> described{};                ///< Those that saw these variables, templates too.
    };

    struct Level {
        SceneObject top;
        std::map<ClassID, Draft*> managers{};
        std::vector<std::string> fileNames{};
        std::vector<std::vector<std::pair<std::string, SourceNode>>> files{};  ///< Included ones first.
        std::map<std::string, Layers> layers{};
    };

    void IncludeInLevel(Level& level, const SourceNode& file);
    void DescribeObjects(Level& level, size_t file, const SourceNode& objects);
    void DescribeManager(Level& level, const std::string& className, const SourceNode& fields);

    void DescribeChildren(SceneObject& parent, const SourceNode& children);
    void EditDescendants(SceneObject& ancestor, const SourceNode& edits);
    /// Answers the descriptions that saw the arguments: `earlier` ones, this one and all its templates.
    std::vector<SourceNode> Describe(SceneObject& object, const SourceNode& description, Variables arguments,
                                     std::vector<SourceNode> earlier = {});
    std::vector<SourceNode> ApplyTemplate(SceneObject& object, const SourceNode& name, const Variables& arguments);
    void ApplyKey(SceneObject& object, const std::string& key, const SourceNode& value);
    void DescribeComponent(SceneObject& object, const std::string& key, const SourceNode& fields);
    /// Gives a collider the mesh or the bounds of its object's model, for its fields to change.
    void TakeModelLater(SceneObject& object, Draft& collider);
    void SetMaterialLater(SceneObject& object, const SourceNode& names);
    void AssignLater(SceneObject& origin, Draft& draft, const std::string& path, const SourceNode& value);
    void RunAssignments();

    AssetLibrary& m_Assets;
    const ContentFolder& m_Folder;
    std::map<std::string, Template> m_Templates;
    std::vector<OpenTemplate> m_OpenTemplates;
    SceneObject m_Prefabs;
    std::vector<std::function<void()>> m_Assignments;
    std::vector<DescribedComponent> m_Described;  ///< Of the level that is being built.
};

}  // namespace vexil
