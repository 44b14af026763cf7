/*
 * Builds prefabs and levels as trees of `SceneObject`, in two phases. Describing creates objects
 * and components at once but queues most field values in `m_Assignments`; after the names are
 * indexed, `RunAssignments` sets them, so a field can refer to an object that is described later.
 * The constructor does this for all prefabs together, and `BuildLevel` for one level at a time.
 * Templates and prefabs share `m_Templates`, and `Describe` applies them before an object's own
 * keys. The queued functions hold references to objects and drafts, so they have to run while the
 * tree is alive.
 */
#include "tools/builder/SceneBuilder.h"

#include <algorithm>
#include <set>

#include "base/text/Strings.h"
#include "engine/mesh/Mesh.h"
#include "engine/physics/colliders/Collider.h"
#include "engine/scene/TagManager.h"
#include "tools/builder/FieldAssignment.h"
#include "tools/builder/ModelObjects.h"
#include "tools/builder/import/ImportAssets.h"

namespace vexil {
namespace {

/// The keys of an object that stand for a field of its transform.
const std::map<std::string, std::string> kTransformKeys = {
    {"at", "m_LocalPosition"}, {"turn", "m_LocalRotation"}, {"scale", "m_LocalScale"}};

constexpr int kMostCopies = 1'000'000;  ///< They already take more memory than most machines have.

/// The variables of each copy: "repeat" is a count, or a table with a row of variables for each. `i` counts from 0.
std::vector<SourceNode::Variables> ListCopies(const SourceNode& description) {
    const std::optional<SourceNode> repeat = description.IsMap() ? description.Find("repeat") : std::nullopt;
    // One copy without variables, not even `i`. Callers take an empty set as the sign that nothing
    // is repeated.
    if (!repeat) return {{}};

    std::vector<SourceNode::Variables> copies;
    if (repeat->IsList()) {
        for (const SourceNode& row : repeat->Items()) {
            const auto cells = row.Entries();
            copies.emplace_back(cells.begin(), cells.end());
        }
    } else {
        const int count = repeat->Integer();
        if (count > kMostCopies) repeat->Fail(Format("%d copies are too many; a million will do", count));
        // Zero or a negative count gives no copies, so the object is not made at all.
        copies.resize(static_cast<size_t>(std::max(count, 0)));
    }
    for (size_t i = 0; i < copies.size(); ++i) {
        // `emplace` does not replace, so a row with a cell of its own named "i" keeps it.
        copies[i].emplace("i", repeat->MakeScalar(std::to_string(i)));
    }
    return copies;
}

/// Calls `visit(name, description, variables)` for each copy of each object in a map.
void ForEachObject(const SourceNode& objects, const auto& visit) {
    // A key "Tree$i" with a repeat of 3 gives Tree0, Tree1 and Tree2. Names are compared only
    // among the copies of one key, so two keys may still describe the same object.
    for (const auto& [key, description] : objects.Entries()) {
        std::set<std::string> names;
        for (const SourceNode::Variables& copy : ListCopies(description)) {
            const std::string name = (copy.empty() ? objects : objects.With(copy)).At(description).Expand(key);
            if (!names.insert(name).second) description.Fail("all copies are named '" + name + "'; put $i in the name");
            visit(name, description, copy);
        }
    }
}

int ReadTag(const SourceNode& name) {
    const int tag = StringToTag(name.Text());
    if (tag == kUndefinedTag) name.Fail("the tag '" + name.Text() + "' is not declared");
    return tag;
}

}  // namespace

// All templates and prefabs are registered before the first prefab is described, because each may
// build on others that stand later or in another file.
SceneBuilder::SceneBuilder(AssetLibrary& assets, const ContentFolder& folder)
    : m_Assets(assets), m_Folder(folder), m_Prefabs(assets.GetDrafts()) {
    const auto define = [&](const std::string& name, const Template& definition) {
        RefuseStrayComponent(name, definition.description, assets);
        // Templates and prefabs share one set of names, since "from" accepts either.
        if (!m_Templates.emplace(name, definition).second) {
            definition.description.Fail("'" + name + "' is defined twice");
        }
    };
    for (const auto& [name, description] : folder.LoadDefinitions("templates")) define(name, {description});
    std::vector<std::string> prefabs;
    for (const auto& [key, description] : folder.LoadDefinitions("prefabs")) {
        for (const Variables& copy : ListCopies(description)) {
            prefabs.push_back(description.With(copy).Expand(key));
            // Each copy becomes a template of its own, with its variables kept beside the
            // description, so "from" can name a single copy such as "Rock1".
            define(prefabs.back(), {description, copy});
        }
    }

    for (const std::string& name : prefabs) {
        const auto& [description, copy] = m_Templates.at(name);
        Describe(m_Prefabs.GetOrAddChild(name), description, copy);
    }
    m_Prefabs.IndexNames();
    RunAssignments();
    std::vector<Draft*> drafts;
    // The list of drafts is not used here: prefabs are reached through the library, under the
    // names added next.
    m_Prefabs.Finish(/*canBeActive=*/false, drafts);
    for (const SceneObject& prefab : m_Prefabs.GetChildren()) {
        assets.AddName(prefab.GetGameObject(), prefab.GetName(), folder.GetPath());
    }
}

std::vector<Draft*> SceneBuilder::BuildLevel(const SourceNode& file) {
    Level level{SceneObject(m_Assets.GetDrafts())};
    // Until now this holds the components of the prefabs or of the previous level. `CheckViewIDs`
    // must see those of this level alone.
    m_Described.clear();
    IncludeInLevel(level, file);
    // Included files stand before the file that includes them, so the including file is applied
    // later and its values hold.
    for (size_t i = 0; i < level.files.size(); ++i) {
        for (const auto& [key, value] : level.files[i]) {
            if (key == "objects") {
                DescribeObjects(level, i, value);
            } else if (key == "edit") {
                // Applied on the spot, so an edit reaches only objects described before it.
                EditDescendants(level.top, value);
            } else if (key != "include") {
                DescribeManager(level, key, value);
            }
        }
    }
    // Comes after all descriptions, since these can add and rename objects, and before the
    // assignments, which look objects up by name.
    level.top.IndexNames();
    RunAssignments();
    CheckViewIDs(m_Described);

    std::vector<Draft*> drafts;
    // The managers go ahead of the objects in the load order.
    for (const auto& [classID, manager] : level.managers) drafts.push_back(manager);
    level.top.Finish(/*canBeActive=*/true, drafts);
    return drafts;
}

void SceneBuilder::IncludeInLevel(Level& level, const SourceNode& file) {
    // A file counts once, however often it is included. It is noted before its own includes are
    // followed, so files that include each other come to an end.
    if (std::ranges::count(level.fileNames, file.Text())) return;
    level.fileNames.push_back(file.Text());

    auto entries = m_Folder.LoadNamed(file).Entries();
    // First, wherever it stands, so that the file can adjust what it includes.
    for (const auto& [key, value] : entries) {
        if (key != "include") continue;
        for (const SourceNode& included : value.OneOrMore()) IncludeInLevel(level, included);
    }
    for (const auto& [key, value] : entries) {
        if (key != "objects") continue;
        ForEachObject(value, [&](const std::string& name, const SourceNode& description, const Variables& copy) {
            const auto with = description.IsMap() ? description.With(copy).Find("with") : std::nullopt;
            // `files.size()` is the index that this file is about to get: the files it includes
            // are in the list by now, and it is added itself only below. The arguments are
            // collected for the whole level before the first object is described.
            if (with) level.layers[name].with.emplace_back(level.files.size(), *with);
        });
    }
    level.files.push_back(std::move(entries));
}

void SceneBuilder::DescribeObjects(Level& level, size_t file, const SourceNode& objects) {
    ForEachObject(objects, [&](const std::string& name, const SourceNode& description, const Variables& copy) {
        // Checked only for a new object. A key that names an existing one plainly means that
        // object.
        if (!level.top.FindChild(name)) RefuseStrayComponent(name, description, m_Assets);
        Layers& layers = level.layers[name];
        // The arguments of a later file hold for the templates of this one, too.
        Variables arguments;
        // Goes backwards from the last file. `insert` keeps the first value, so when files 1 and 2
        // both give an argument to an object of file 0, that of file 2 holds.
        for (auto layer = layers.with.rbegin(); layer != layers.with.rend() && layer->first > file; ++layer) {
            for (const auto& argument : layer->second.Entries()) arguments.insert(argument);
        }
        arguments.insert(copy.begin(), copy.end());
        // The descriptions applied by earlier files are handed on, so an argument given here
        // counts as used if only a template of an earlier file uses it.
        layers.described =
            Describe(level.top.GetOrAddChild(name), description, std::move(arguments), std::move(layers.described));
    });
}

void SceneBuilder::DescribeManager(Level& level, const std::string& className, const SourceNode& fields) {
    // Only a manager that belongs to a level is accepted as a key here; global ones are set in the
    // project file.
    const ClassID id = FindConcreteClass(className, ClassID::kLevelGameManager);
    if (id == ClassID::kUndefined) fields.Fail("unknown key '" + className + "'");
    Draft*& manager = level.managers[id];
    // A level has one manager of a class. A later file adjusts the same draft, and fields that it
    // does not name keep their values.
    if (!manager) manager = &m_Assets.GetDrafts().Create(id);
    AssignLater(level.top, *manager, "", fields);
}

void SceneBuilder::DescribeChildren(SceneObject& parent, const SourceNode& children) {
    ForEachObject(children, [&](const std::string& name, const SourceNode& description, const Variables& copy) {
        // A child that a template has already made is extended, not made again.
        if (!parent.FindChild(name)) RefuseStrayComponent(name, description, m_Assets);
        Describe(parent.GetOrAddChild(name), description, copy);
    });
}

void SceneBuilder::EditDescendants(SceneObject& ancestor, const SourceNode& edits) {
    for (const auto& [key, description] : edits.Entries()) {
        std::vector<SceneObject*> objects = ancestor.FindInSubtree(edits.Expand(key));
        // The search can also find the ancestor itself, which is not its own descendant.
        std::erase(objects, &ancestor);
        if (objects.empty()) description.Fail("there is no object named '" + key + "' yet");
        for (SceneObject* object : objects) Describe(*object, description, {});
    }
}

// Answers the earlier descriptions together with those applied now, including the ones of
// templates at any depth. The templates come first and the object's own keys after them, so that
// these override what a template sets.
std::vector<SourceNode> SceneBuilder::Describe(SceneObject& object, const SourceNode& description, Variables arguments,
                                               std::vector<SourceNode> earlier) {
    if (description.IsNull()) return earlier;

    // The arguments from outside hold, so the "with" of a template gives its defaults.
    const std::optional<SourceNode> with = description.With(arguments).Find("with");
    if (with) {
        for (const auto& argument : with->Entries()) arguments.insert(argument);
    }

    // The scope is made anew, because the arguments now include those of "with". The first one
    // served only to read "with" itself.
    const SourceNode scoped = description.With(arguments);
    std::vector<SourceNode> applied = std::move(earlier);
    applied.push_back(description);
    if (const auto templates = scoped.Find("from")) {
        for (const SourceNode& name : templates->OneOrMore()) {
            std::ranges::copy(ApplyTemplate(object, name, arguments), std::back_inserter(applied));
        }
    }
    // Possible only now, when all the templates that could use an argument are known.
    if (with) RefuseUnusedArguments(*with, applied);

    for (const auto& [key, value] : scoped.Entries()) {
        // The three names skipped here have been dealt with above or by `ListCopies`; the rest are
        // settings or components.
        if (key != "from" && key != "with" && key != "repeat") ApplyKey(object, scoped.Expand(key), value);
    }
    return applied;
}

std::vector<SourceNode> SceneBuilder::ApplyTemplate(SceneObject& object, const SourceNode& name,
                                                    const Variables& arguments) {
    const auto found = m_Templates.find(name.Text());
    if (found == m_Templates.end()) name.Fail("there is no template or prefab named '" + name.Text() + "'");
    // Templates still being applied are on the stack, so one that leads back to itself, even
    // through a child, is refused and does not recurse without end.
    if (std::ranges::count(m_OpenTemplates, found->first, &OpenTemplate::name))
        name.Fail("'" + found->first + "' contains itself");

    const auto& [description, copy] = found->second;
    Variables variables = arguments;
    // A copy keeps its number, also in objects that are repeated themselves.
    if (!copy.empty()) variables.erase("i");
    variables.insert(copy.begin(), copy.end());

    // `AssignLater` copies this stack, so a queued value still knows which templates it came from
    // and which object each was applied to.
    m_OpenTemplates.push_back({found->first, &object});
    std::vector<SourceNode> applied = Describe(object, description, variables);
    m_OpenTemplates.pop_back();
    return applied;
}

void SceneBuilder::ApplyKey(SceneObject& object, const std::string& key, const SourceNode& value) {
    // A single number scales all axes alike: 2 sets x, y and z to 2.
    if (key == "scale" && value.IsScalar()) {
        for (const char* axis : {"x", "y", "z"})
            AssignLater(object, object.GetTransform(), std::string("m_LocalScale.") + axis, value);
    } else if (const auto field = kTransformKeys.find(key); field != kTransformKeys.end()) {
        AssignLater(object, object.GetTransform(), field->second, value);
    } else if (key == "name") {
        object.Rename(value.Text());
    } else if (key == "active") {
        object.isActive = value.Flag();
    } else if (key == "tag") {
        object.GetGameObject()["m_Tag"].Set(ReadTag(value));
    } else if (key == "layer") {
        object.GetGameObject()["m_Layer"].Set(ReadLayer(value));
        // Queued, because the model may be added only by a later key, and the skin may still be
        // given a layer of its own.
        m_Assignments.push_back([&object] { ShareLayerWithSkin(object); });
    } else if (key == "model") {
        // Done at once, so that later keys and edits can already reach the bones and the skin.
        AddModel(object, value, m_Assets);
    } else if (key == "material") {
        SetMaterialLater(object, value);
    } else if (key == "children") {
        DescribeChildren(object, value);
    } else if (key == "edit") {
        EditDescendants(object, value);
    } else {
        DescribeComponent(object, key, value);
    }
}

void SceneBuilder::DescribeComponent(SceneObject& object, const std::string& key, const SourceNode& fields) {
    Draft* component = object.FindComponentByKey(key);
    if (!component) {
        // What follows a "#" only tells several components of one class apart. "BoxCollider#2"
        // makes a BoxCollider, which is found again under the full key. Without a "#" the whole
        // key is the class name.
        const std::string className = key.substr(0, key.find('#'));
        const ClassID id = FindConcreteClass(className, ClassID::kComponent);
        const auto scripts = m_Assets.Find(className, "MonoScript");
        if (id != ClassID::kUndefined) {
            if (!scripts.empty()) fields.Fail("'" + className + "' is a component, so rename the script of that name");
            component = &object.AddComponent(key, id);
            // Has to be queued before the component's own fields are, further down, so that a size
            // given in the source overrides the one taken from the model.
            if (component->IsA("Collider")) TakeModelLater(object, *component);
            if (component->IsA("NetworkView")) {
                (*component)["m_Observed"].Set(object.GetTransform().GetReference());
            }
        } else if (!scripts.empty()) {
            if (!std::ranges::count(scripts.front().draft->scriptClasses, "MonoBehaviour")) {
                fields.Fail("'" + className + "' is a ScriptableObject, which is no component");
            }
            component = &object.AddComponent(key, ClassID::kMonoBehaviour);
            component->SetScript(*scripts.front().draft);
        } else {
            fields.Fail("'" + className + "' is no key, component or script");
        }
    }
    // Reached for new and existing components alike, so a second description adjusts the first.
    AssignLater(object, *component, "", fields);
    m_Described.push_back({object, *component, fields});
}

void SceneBuilder::TakeModelLater(SceneObject& object, Draft& collider) {
    m_Assignments.push_back([this, &object, &collider] {
        const Field* reference = FindMesh(object);
        // Without a mesh the collider keeps its default size.
        if (!reference) return;
        // A collider with a mesh field of its own gets the same reference as the model; others are
        // fitted to the bounds below.
        if (Field* mesh = collider.GetFields().Find("m_Mesh")) return mesh->FromBytes(reference->ToBytes());

        std::vector<InstanceID> meshes;
        reference->CollectReferences(meshes);
        if (meshes.empty()) return;
        // Not the stored bounds, which reach wherever the model's clips take it.
        const auto& mesh = static_cast<const Mesh&>(m_Assets.GetDrafts().Get(meshes.front()).GetObject());
        static_cast<Collider&>(collider.GetObject()).FitTo(mesh.GetBounds());
        // `FitTo` changes the live object, not the stored fields. They are read back here, so that
        // the assignments that follow build on the fitted size.
        collider.TakeFieldsFromObject();
    });
}

void SceneBuilder::SetMaterialLater(SceneObject& object, const SourceNode& names) {
    // The renderer is looked up only when this runs, because a later key or file may be what adds
    // it. The names are captured by value, as the node passed in need not live that long.
    m_Assignments.push_back([this, &object, names] {
        Draft* renderer = FindRenderer(object);
        if (!renderer) names.Fail("'" + object.GetName() + "' has no renderer for the material");
        AssignField((*renderer)["m_Materials"], names, GetSharedReferences());
    });
}

void SceneBuilder::AssignLater(SceneObject& origin, Draft& draft, const std::string& path, const SourceNode& value) {
    if (path.empty() && !value.IsNull() && !value.IsMap()) value.Fail("expected a map of fields");
    // The open templates are copied now, since the stack has been unwound by the time this runs.
    // The object and the draft are held by reference and must still exist then.
    m_Assignments.push_back([this, &origin, &draft, path, value, templates = m_OpenTemplates] {
        const SceneReferences references{m_Assets, m_Prefabs, origin, &draft, templates};
        AssignField(path.empty() ? draft.GetFields() : draft[path], value, references);
    });
}

void SceneBuilder::RunAssignments() {
    // An assignment may leave something to do once all fields are known.
    while (!m_Assignments.empty()) {
        // The list is taken out before it is run, so that a function can queue more without
        // disturbing the loop; those run in the next round. Within a round the order of queuing is
        // kept, which lets an object's own values override those of its templates.
        for (const auto& assign : std::exchange(m_Assignments, {})) assign();
    }
    // The checks come after the last round, when the fields have their final values.
    std::ranges::for_each(m_Described, CheckComponent);
}

}  // namespace vexil
