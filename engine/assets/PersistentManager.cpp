/*
 * Connects instance IDs with objects stored in files: the remapper turns an ID into a file and
 * path ID, the file table opens that file, and Read fills an object from it. The main thread loads
 * and awakens at once, while the loading thread puts objects on a list from which the main thread
 * later activates them. One lock guards this state and is taken again by methods that call each
 * other, so it must be re-entrant. The paths of streamed files have a mutex of their own, taken
 * after the manager's lock when both are needed.
 */
#include "engine/assets/PersistentManager.h"

#include <algorithm>
#include <ranges>

#include "base/FileSystem.h"
#include "base/Log.h"
#include "base/text/PathNames.h"
#include "base/text/Strings.h"
#include "engine/assets/BuiltinResourceTable.h"
#include "engine/assets/files/FileReferences.h"
#include "engine/assets/loading/LoadedObjectAwakeQueue.h"

namespace vexil {
namespace {

constexpr InstanceID kHighestManagerInstanceID = 10000;

PersistentManager* gPersistentManager = nullptr;

}  // namespace

// The manager must exist; FindPersistentManager answers null when it does not.
PersistentManager& AccessPersistentManager() {
    return *gPersistentManager;
}

PersistentManager* FindPersistentManager() {
    return gPersistentManager;
}

PersistentManager::PersistentManager(size_t cacheBlockCount) : m_Files(cacheBlockCount) {
    gPersistentManager = this;
    SetObjectLoader(this);
}

PersistentManager::~PersistentManager() {
    SetObjectLoader(nullptr);
    gPersistentManager = nullptr;
}

bool PersistentManager::SetPathRemap(const std::string& path, const std::string& target) {
    const auto lock = Lock();
    return m_Files.SetPathRemap(path, target);
}

// Compares names without regard to case with the last components of the files in the current
// directory and with the built-in resources path. Answers the first name that clashes, or an empty
// string.
std::string FindNameOfGameFile(std::span<const std::string> names) {
    std::set<std::string> files, taken{kBuiltinResourcesPath};
    GetFolderContentsAtPath(GetCurrentDirectory(), files);
    for (const std::string& file : files) taken.insert(ToLowerString(GetLastPathNameComponent(file)));
    const auto name = std::ranges::find_if(
        names, [&](const std::string& name) { return taken.contains(ToLowerString(name)) || IsFileCreated(name); });
    return name != names.end() ? *name : std::string();
}

// Refuses the whole download if one name clashes. The check comes before the lock as it looks at
// the file system alone. The paths answered are in the order of the names, each with the
// download's prefix.
std::vector<std::string> PersistentManager::AddDownload(std::span<const std::string> names) {
    if (const std::string taken = FindNameOfGameFile(names); !taken.empty()) {
        LogError("The download's file '" + taken + "' is named like one of the game's own files.");
        return {};
    }
    const auto lock = Lock();
    const std::string prefix = m_Files.AddDownload(names);
    std::vector<std::string> paths;
    for (const std::string& name : names) paths.push_back(prefix + name);
    return paths;
}

void PersistentManager::SetDownloadedFile(const std::string& path, const std::string& target) {
    const auto lock = Lock();
    m_Files.SetPathRemap(path, target);
    AddStreamPath(path);
}

void PersistentManager::RemoveDownload(std::span<const std::string> paths) {
    const auto lock = Lock();
    // Objects may outlive the download, but must not stand in for those of a later file with that name. The others keep
    // their IDs, so that references lead to them again when the download is back.
    const auto isAlive = [](InstanceID id) { return Object::FindLoadedObject(id) != nullptr; };
    for (const std::string& path : paths) {
        CloseFile(path);
        m_Files.RemoveDownloadedFile(path);
        // The second is that of a package which has gone, and for which this one may have stood in.
        for (const std::string& name : {path, GetLastPathNameComponent(path)}) {
            const std::optional<FileIndex> index = m_Files.FindPathName(name);
            // The full path always counts, the bare name only while it belongs to a missing share;
            // otherwise objects of a file that is still there would lose their IDs.
            if (index && (name == path || m_Files.IsMissingShare(*index))) m_Remapper.RemoveObjects(*index, isAlive);
        }
    }
}

SerializedFile* PersistentManager::GetSerializedFile(const std::string& path) {
    return m_Files.OpenSerializedFile(m_Files.InsertPathName(path));
}

bool PersistentManager::OpenSerializedFileFromCache(const std::string& path, std::span<const uint8_t* const> blocks,
                                                    size_t totalLength, size_t baseOffset) {
    // Parsed before the lock is taken, so other threads need not wait, and a failure leaves the
    // manager unchanged.
    auto file = SerializedFile::InitializeMemoryBlocks(blocks, totalLength, baseOffset, path);
    if (!file) return false;

    const auto lock = Lock();
    m_Files.Attach(m_Files.InsertPathName(path), std::move(file));
    AddStreamPath(path);
    return true;
}

void PersistentManager::AddStreamPath(const std::string& path) {
    const std::lock_guard pathsLock(m_StreamPathsMutex);
    // Adding a path again moves it to the end, the newest place. After a/x, b/x and a/x once more
    // the list is b/x, a/x, and FindStreamedFile answers a/x for x.
    EraseStreamPath(path);
    m_StreamPaths.push_back(path);
}

// The caller holds the mutex of the stream paths.
void PersistentManager::EraseStreamPath(const std::string& path) {
    std::erase_if(m_StreamPaths, [&](const std::string& open) { return EqualsIgnoreCase(open, path); });
}

// Takes only the mutex of the paths, so it does not wait for a load that holds the manager's lock.
bool PersistentManager::IsStreamLoaded(const std::string& path) const {
    const std::lock_guard pathsLock(m_StreamPathsMutex);
    return std::ranges::any_of(m_StreamPaths, [&](const std::string& open) { return EqualsIgnoreCase(open, path); });
}

std::string PersistentManager::FindStreamedFile(const std::string& name) const {
    const std::lock_guard pathsLock(m_StreamPathsMutex);
    for (const std::string& path : std::views::reverse(m_StreamPaths)) {
        if (EqualsIgnoreCase(GetLastPathNameComponent(path), name)) return path;
    }
    return {};
}

bool PersistentManager::IsFileOpen(const std::string& path) const {
    const auto lock = Lock();
    const std::optional<FileIndex> index = m_Files.FindPathName(path);
    return index && m_Files.GetOpenFile(*index);
}

void PersistentManager::CloseFile(const std::string& path) {
    const auto lock = Lock();
    if (const std::optional<FileIndex> index = m_Files.FindPathName(path)) m_Files.Close(*index);
    const std::lock_guard pathsLock(m_StreamPathsMutex);
    EraseStreamPath(path);
}

void PersistentManager::UnloadUnusedFiles() {
    const auto lock = Lock();
    const size_t closed = m_Files.CloseDiskFiles();
    PrintConsole(
        "Unloading %zu Unused Serialized files (Serialized files now loaded: %zu / Dirty serialized files: 0)\n",
        closed, m_Files.GetOpenFileCount());
}

// Hands out an ID without opening the file, so an ID does not prove that the object exists.
InstanceID PersistentManager::GetInstanceIDFromPathAndFileID(const std::string& path, int32_t pathID) {
    const auto lock = Lock();
    return m_Remapper.GetOrCreateInstanceID({m_Files.InsertPathName(path), pathID});
}

ClassID PersistentManager::GetClassIDFromPathAndFileID(const std::string& path, int32_t pathID) {
    const auto lock = Lock();
    const SerializedFile* file = GetSerializedFile(path);
    return file ? file->GetClassID(pathID) : ClassID::kUndefined;
}

std::string PersistentManager::GetPathNameOfObject(InstanceID id) const {
    const auto lock = Lock();
    const auto stored = m_Remapper.InstanceIDToSerializedObjectIdentifier(id);
    return stored ? m_Files.GetPathName(stored->file) : std::string();
}

bool PersistentManager::IsObjectAvailable(InstanceID id) {
    const auto lock = Lock();
    // A pending entry decides alone: null in it means that no object has come from the read, while
    // an empty optional means that the ID is not on the list.
    if (const std::optional<Object*> pending = m_ThreadedObjects.Find(id)) return *pending != nullptr;
    const std::optional<Location> location = Locate(id);
    return location && location->file.IsLoadable(location->pathID);
}

void PersistentManager::SetMinimumInstanceIDs() {
    const auto lock = Lock();
    m_Remapper.RaiseHighestInstanceID(kHighestManagerInstanceID);
    Object::ResetInstanceIDCounter();
}

void PersistentManager::MakeObjectNotPersistent(InstanceID id, UnpersistMode mode) {
    Object* object = Object::FindLoadedObject(id);
    // A loaded object that is not persistent has nothing to undo; one that is not loaded still
    // loses its mapping below.
    if (object && !object->IsPersistent()) return;

    const auto lock = Lock();
    if (mode == UnpersistMode::kMarkDestroyed) {
        // Must come before the ID is removed, because Locate starts from that mapping.
        if (const std::optional<Location> location = Locate(id)) location->file.MarkObjectDestroyed(location->pathID);
    }
    m_Remapper.RemoveInstanceID(id);
    if (object) object->SetPersistent(false);
}

Object* PersistentManager::LoadObjectAndAwake(InstanceID id) {
    const auto lock = Lock();
    // An object that the loading thread has already read is activated; reading it here would make
    // a second object with the same ID.
    if (m_ThreadedObjects.Find(id)) return m_ThreadedObjects.Activate(id);

    const std::optional<Location> location = Locate(id);
    if (!location) return nullptr;
    // Null asks the read to create the object; ReloadFromDisk and ReadIntoCopy pass an existing
    // one to be filled instead.
    Object* object = nullptr;
    Read(*location, id, CreationMode::kDefault, object);
    if (object) AwakeLoadedObject(*object, AwakeMode::kLoaded);
    return Object::FindLoadedObject(id);  // A script may have destroyed it while it awakened.
}

bool PersistentManager::ReloadFromDisk(Object& object) {
    const auto lock = Lock();
    const InstanceID id = object.GetInstanceID();
    if (!m_Remapper.InstanceIDToSerializedObjectIdentifier(id)) {
        LogError("Trying to reload asset from disk that is not stored on disk");
        return false;
    }
    const std::optional<Location> location = Locate(id);
    if (!location || location->file.GetClassID(location->pathID) != object.GetClassID()) {
        LogError("Trying to reload asset but can't find object on disk");
        return false;
    }
    Object* target = &object;
    Read(*location, id, CreationMode::kDefault, target);
    AwakeLoadedObject(object, AwakeMode::kLoaded);
    return true;
}

// Reads the original's stored data, not its present state, under the copy's ID. The copy is not
// awakened here.
bool PersistentManager::ReadIntoCopy(const Object& original, Object& copy) {
    const auto lock = Lock();
    const std::optional<Location> location = Locate(original.GetInstanceID());
    if (!location || location->file.GetClassID(location->pathID) != copy.GetClassID()) return false;
    Object* target = &copy;
    Read(*location, copy.GetInstanceID(), CreationMode::kDefault, target);
    // Read marks objects outside a window as persistent, but the copy has no place in a file.
    copy.SetPersistent(false);
    return true;
}

Object* PersistentManager::LoadObjectOnLoadingThread(InstanceID id) {
    const auto lock = Lock();
    // In this order, because the main thread moves objects from the list to the map without the manager's lock.
    if (const std::optional<Object*> pending = m_ThreadedObjects.Find(id)) return *pending;
    if (Object* loaded = Object::FindLoadedObjectLocked(id)) return loaded;

    const std::optional<Location> location = Locate(id);
    if (!location) return nullptr;
    // Appended before the read, which writes through a reference to the entry's pointer, so a
    // lookup of the ID meanwhile finds the entry and starts no second read.
    ThreadedObjectList::Entry& entry = m_ThreadedObjects.Append(id);
    Read(*location, id, CreationMode::kOtherThread, entry.object);
    Object* object = entry.object;
    if (object) object->AwakeAfterThreadedLoad();
    // Set last, after the awakening on this thread, and also when the read gave nothing, so that a
    // failed entry does not count as unfinished.
    entry.isCompleted = true;
    return object;
}

void PersistentManager::LoadObjectsThreaded(std::span<const InstanceID> ids) {
    const auto lock = Lock();
    for (const InstanceID id : ids) LoadObjectOnLoadingThread(id);
}

void PersistentManager::LoadFileCompletelyThreaded(const std::string& path) {
    const auto lock = Lock();
    const FileIndex index = m_Files.InsertPathName(path);
    const SerializedFile* file = m_Files.OpenSerializedFile(index);
    if (!file) return;

    std::vector<InstanceID> ids;
    for (const int32_t pathID : file->GetAllLoadablePathIDs()) {
        ids.push_back(m_Remapper.GetOrCreateInstanceID({index, pathID}));
    }
    LoadObjectsThreaded(ids);
}

// Loads level objects with IDs from a temporary window, which Read takes as the sign that they are
// not persistent. The IDs answered match pathIDs in number and order, even where an object failed
// to load.
std::optional<std::vector<InstanceID>> PersistentManager::LoadLevelObjectsThreaded(const std::string& path,
                                                                                   std::span<const int32_t> pathIDs) {
    const auto lock = Lock();
    const FileIndex index = m_Files.InsertPathName(path);
    const SerializedFile* file = m_Files.OpenSerializedFile(index);
    if (!file) return std::nullopt;
    // All that the file has, since the chosen objects may refer to others.
    std::vector<int32_t> window;
    for (const ObjectInfo& info : file->GetObjects()) {
        if (info.pathID > 0) window.push_back(info.pathID);
    }
    // Opened before any ID is asked for and closed only after the last load, as Read checks
    // whether each ID lies within it.
    if (!m_Remapper.OpenWindow(index, std::move(window))) return std::nullopt;

    std::vector<InstanceID> ids;
    ids.reserve(pathIDs.size());
    for (const int32_t pathID : pathIDs) ids.push_back(m_Remapper.GetOrCreateInstanceID({index, pathID}));
    LoadObjectsThreaded(ids);
    m_Remapper.CloseWindow();
    return ids;
}

std::optional<PersistentManager::Location> PersistentManager::Locate(InstanceID id) {
    const auto stored = m_Remapper.InstanceIDToSerializedObjectIdentifier(id);
    if (!stored) return std::nullopt;
    FileIndex index = stored->file;
    SerializedFile* file = m_Files.OpenSerializedFile(index);
    if (!file && m_Files.IsMissingShare(index)) {
        // The package that others used has gone, but there may be another copy of it, or a later version.
        const std::string path = FindStreamedFile(GetLastPathNameComponent(m_Files.GetPathName(index)));
        // The index changes too, so that references inside the file are resolved against the copy
        // that was opened; the path ID is kept.
        if (!path.empty()) file = m_Files.OpenSerializedFile(index = m_Files.InsertPathName(path));
    }
    if (!file) return std::nullopt;
    // Refers to the open file, so it is for use under the lock, before that file can be closed.
    return Location{index, *file, stored->pathID};
}

void PersistentManager::Read(const Location& location, InstanceID id, CreationMode mode, Object*& object) {
    FileReferences references(m_Files, m_Remapper, location.fileIndex);
    const SerializedFile::ReadRequest request{
        .pathID = location.pathID, .instanceID = id, .creationMode = mode, .isPersistent = !m_Remapper.IsInWindow(id)};
    location.file.ReadObject(request, references, object);
}

}  // namespace vexil
