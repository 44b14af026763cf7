#pragma once

#include <mutex>

#include "engine/assets/files/SerializedFileTable.h"
#include "engine/assets/loading/ThreadedObjectList.h"
#include "engine/object/ObjectLoader.h"

namespace vexil {

/// Owns the open data files, knows which file each object came from, and loads objects: at once on the main thread,
/// or in batches on the loading thread for the main thread to activate.
///
/// One recursive mutex guards it and is held for whole loads, so the main thread blocks if it needs an object during a
/// batch. A thread that needs that lock and the object-map lock takes this one first.
class PersistentManager final : public ObjectLoader {
public:
    /// Whether an object that stops being persistent may be read from its file again.
    enum class UnpersistMode { kKeepInFile = 0, kMarkDestroyed = 1 };

    /// Becomes the process's one manager and the source of objects for references.
    explicit PersistentManager(size_t cacheBlockCount = 2);
    ~PersistentManager();

    /// Holds the manager for several steps.
    [[nodiscard]] std::unique_lock<std::recursive_mutex> Lock() const { return std::unique_lock(m_Mutex); }

    // Files. Paths are compared ignoring case; relative ones start at the data folder.

    /// Makes `path` stand for the file at `target`. The first remap of a path holds; an empty target removes it.
    /// Answers whether anything changed.
    bool SetPathRemap(const std::string& path, const std::string& target);

    /// Gives the files of a download a place of their own: they find each other before any other file. Answers their
    /// paths, in the same order; none, with an error, if one of them is named like a file of the game.
    std::vector<std::string> AddDownload(std::span<const std::string> names);

    /// Makes `path`, of a download, stand for a complete file on disk.
    void SetDownloadedFile(const std::string& path, const std::string& target);

    /// Closes the files for good; later ones may have their paths.
    void RemoveDownload(std::span<const std::string> paths);

    /// Opens the file if needed; null if it cannot. The caller holds the lock for as long as it uses the file.
    SerializedFile* GetSerializedFile(const std::string& path);

    /// Opens, under the name `path`, a file that lies in the blocks of a web stream. The blocks must stay until
    /// `CloseFile`. On failure a file already open under that name stays.
    bool OpenSerializedFileFromCache(const std::string& path, std::span<const uint8_t* const> blocks,
                                     size_t totalLength, size_t baseOffset);

    /// Whether `path` is of a download and has arrived. Never waits for a running load.
    bool IsStreamLoaded(const std::string& path) const;
    /// The path of the file that has this name in its download, the latest if there are several; empty if none has.
    std::string FindStreamedFile(const std::string& name) const;
    bool IsFileOpen(const std::string& path) const;

    /// The file's objects keep their IDs, and a file on disk opens again when one of them is needed.
    void CloseFile(const std::string& path);

    /// Closes every file on disk.
    void UnloadUnusedFiles();

    // Identities.

    InstanceID GetInstanceIDFromPathAndFileID(const std::string& path, int32_t pathID);

    /// `kUndefined` if the file does not open or holds no such object.
    ClassID GetClassIDFromPathAndFileID(const std::string& path, int32_t pathID);

    /// Empty for an object without a file.
    std::string GetPathNameOfObject(InstanceID id) const;

    bool IsObjectAvailable(InstanceID id) override;

    /// Sets all later IDs apart from those of the global managers: above 10000 from files, below -10000 at run time.
    void SetMinimumInstanceIDs();

    void MakeObjectNotPersistent(InstanceID id, UnpersistMode mode);
    void ForgetDeletedObject(InstanceID id) override { MakeObjectNotPersistent(id, UnpersistMode::kMarkDestroyed); }

    // Loading on the main thread.

    Object* LoadObjectAndAwake(InstanceID id) override;

    /// Reads an object's stored fields into it again and awakens it.
    bool ReloadFromDisk(Object& object);
    /// Reads an object's stored fields into a copy of it, which is not awakened. False if they are not to be had.
    bool ReadIntoCopy(const Object& original, Object& copy);

    // Loading on the loading thread. Objects that are loaded already are skipped.

    Object* LoadObjectOnLoadingThread(InstanceID id) override;
    void LoadObjectsThreaded(std::span<const InstanceID> ids);

    /// Loads all objects of a file of assets.
    void LoadFileCompletelyThreaded(const std::string& path);

    /// Loads fresh copies of the given objects of a level and answers their IDs, in the same order. They are not
    /// persistent and can never be read again. Nothing if the file does not open or its path IDs are absurd.
    std::optional<std::vector<InstanceID>> LoadLevelObjectsThreaded(const std::string& path,
                                                                    std::span<const int32_t> pathIDs);

    // Handing loaded objects to the main thread; see `ThreadedObjectList`.

    void AllowIntegrationAndWait() { m_ThreadedObjects.AllowIntegrationAndWait(); }
    bool IntegrateThreadedObjects(double seconds) { return m_ThreadedObjects.Integrate(seconds); }
    void IntegrateAllThreadedObjects() { m_ThreadedObjects.IntegrateAll(); }
    bool HasThreadedObjectsPending() const { return !m_ThreadedObjects.IsEmpty(); }

private:
    /// An object's place in a file that is open.
    struct Location {
        FileIndex fileIndex;
        SerializedFile& file;
        int32_t pathID;
    };

    std::optional<Location> Locate(InstanceID id);
    void AddStreamPath(const std::string& path);
    /// The caller holds `m_StreamPathsMutex`.
    void EraseStreamPath(const std::string& path);
    void Read(const Location& location, InstanceID id, CreationMode mode, Object*& object);

    mutable std::recursive_mutex m_Mutex;
    SerializedFileTable m_Files;
    Remapper m_Remapper;
    ThreadedObjectList m_ThreadedObjects;

    mutable std::mutex m_StreamPathsMutex;   ///< Taken inside `m_Mutex`, or alone.
    std::vector<std::string> m_StreamPaths;  ///< The latest last.
};

/// The first name that a file of the game has too, ignoring case; empty if there is none. Any thread may ask.
std::string FindNameOfGameFile(std::span<const std::string> names);

/// The manager, which must exist.
PersistentManager& AccessPersistentManager();
/// Null before the player has started and after it has ended.
PersistentManager* FindPersistentManager();

}  // namespace vexil
