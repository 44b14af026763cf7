#pragma once

#include <functional>

#include "engine/object/ManagerTable.h"
#include "engine/scene/Transform.h"
#include "tests/base/TemporaryFolder.h"
#include "tools/writer/DataFolderWriter.h"

namespace vexil {

/// Authors the levels of a `TestBundle`. Its objects are never awakened, so it needs no window.
class BundleAuthor {
public:
    /// Puts a new object with default values in a file.
    template <class T>
    T& Add(const std::string& file) {
        T& object = CreateObject<T>();
        writer.Add(file, object);
        return object;
    }

    /// An active game object with a transform.
    GameObject& AddGameObject(const std::string& file, const std::string& name, GameObject* parent = nullptr);

    template <class T>
    T& AddComponent(const std::string& file, GameObject& gameObject) {
        T& component = Add<T>(file);
        gameObject.AttachComponent(component);
        return component;
    }

    /// The global manager to be stored for each slot; at first the five mandatory ones. The typed getters, such as
    /// `GetBuildSettings`, reach them.
    std::span<GameManager*> managers;
    DataFolderWriter writer;
};

/// A temporary application folder with a data folder that the player can start from.
class TestBundle {
public:
    /// No engine may be running. `useClasses` adds to the classes of the player.
    explicit TestBundle(const std::function<void(BundleAuthor&)>& author = {},
                        const std::function<void()>& useClasses = {});

    const std::string& GetPath() const { return m_Folder.Path(); }
    std::string GetDataFolder() const;

private:
    TemporaryFolder m_Folder;
};

}  // namespace vexil
