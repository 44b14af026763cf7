/*
 * Builds a data folder by running just enough of the object system to create objects and write
 * them out. Classes are registered first, then come the mandatory managers, the author's callback
 * and the writing. In the end all objects are deleted and the classes cleaned up, so references
 * that the author was given must not be kept.
 */
#include "tests/support/TestBundle.h"

#include "engine/player/Modules.h"
#include "engine/player/Player.h"
#include "engine/scene/World.h"
#include "engine/settings/BuildSettings.h"

namespace vexil {

GameObject& BundleAuthor::AddGameObject(const std::string& file, const std::string& name, GameObject* parent) {
    GameObject& gameObject = Add<GameObject>(file);
    gameObject.SetName(name);
    gameObject.SetActiveFlag(true);
    Transform& transform = AddComponent<Transform>(file, gameObject);
    if (parent) transform.SetParent(parent->FindComponent<Transform>());
    return gameObject;
}

TestBundle::TestBundle(const std::function<void(BundleAuthor&)>& author, const std::function<void()>& useClasses) {
    RegisterUsedClasses();
    if (useClasses) useClasses();
    RegisterClassesAndMessages();

    ManagerTable& table = GetManagerTable();
    for (const int slot : kMandatoryManagers) {
        table.managers[slot] = static_cast<GameManager*>(Object::CreateObjectOfClass(table.classIDs[slot]));
    }
    // The span looks into the manager table itself, so a manager that the author puts in a slot is
    // also the one stored below.
    BundleAuthor bundle{.managers = std::span(table.managers).first(kGlobalManagerCount), .writer = {}};
    bundle.writer.AddFile(kMainDataFileName, kGlobalManagerCount);
    if (author) author(bundle);

    // Empty slots are skipped without moving the others: slot 0 is always stored under 1, slot 4
    // under 5.
    for (int slot = 0; slot < kGlobalManagerCount; ++slot) {
        if (table.managers[slot]) bundle.writer.Add(kMainDataFileName, slot + 1, *table.managers[slot]);
    }
    bundle.writer.WriteTo(GetDataFolder());

    DeleteRemainingObjects();
    CleanupClassesAndMessages();
}

std::string TestBundle::GetDataFolder() const {
    return m_Folder / kDataFolderName;
}

}  // namespace vexil
