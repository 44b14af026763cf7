/*
 * Builds a data folder in one pass: it starts the engine, has the project turn the sources into
 * drafts, assigns drafts to files and writes these. Placing a draft commits its fields to its
 * object, since it is the object that the writer is given. Engine messages other than plain ones
 * are gathered, and those noted before the writer runs stop the build. Then come the removal of
 * leftover levels, the copying of assemblies and the search for questionable initial values.
 */
#include "tools/builder/DataBuilder.h"

#include <set>

#include "base/FileSystem.h"
#include "base/Log.h"
#include "base/text/PathNames.h"
#include "base/text/Strings.h"
#include "engine/assets/BuiltinResourceTable.h"
#include "engine/assets/PersistentManager.h"
#include "engine/player/Modules.h"
#include "engine/scripting/runtime/ScriptReading.h"
#include "engine/settings/BuildSettings.h"
#include "tools/builder/Project.h"
#include "tools/writer/DataFolderWriter.h"

namespace vexil {
namespace {

constexpr const char* kAssetsFileName = "resources.assets";

/// The engine's classes, without graphics, for as long as it lives. It notes what the engine complains of.
class EngineSession {
public:
    EngineSession() {
        // The text is static and outlives a session, so without this a second build in the process
        // would fail over the complaints of the first.
        s_Complaints.clear();
        SetLogCallback(Note, /*mayRunOnAnyThread=*/false);
        // The callback is in place by now, so that complaints during startup are noted too.
        InitializeEngine();
    }

    ~EngineSession() {
        ShutdownEngine();
        SetLogCallback(nullptr, false);
    }

    void ThrowOnComplaints() const {
        if (!s_Complaints.empty()) throw std::runtime_error("the engine reported:" + s_Complaints);
    }

private:
    static void Note(const std::string& message, const std::string& stack, LogType type) {
        if (type == LogType::kLog) return;
        s_Complaints += "\n" + message;
        if (!stack.empty()) s_Complaints += "\n" + stack;  // Names the script, file and line.
    }

    static inline std::string s_Complaints;
    PersistentManager m_Persistent;
    ScriptReading m_NoGame;  ///< Scripts are constructed here, but there is no scene for them to use.
};

std::string LevelFileName(int index) {
    // The first level shares its file with the global managers, so the numbers lag by one: index 2
    // is "level1", while its preload file is "sharedassets2.assets".
    return index == 0 ? kMainDataFileName : Format("level%d", index - 1);
}

std::string PreloadFileName(int index) {
    return Format("sharedassets%d.assets", index);
}

/// Decides which file each draft goes to.
class Layout {
public:
    // The order matters: built-in resources, managers and levels go to their own files first, and
    // only what is left of all that they reach goes to the shared one.
    explicit Layout(Project& project) : m_Project(project) {
        m_Writer.AddFile(kBuiltinResourcesPath);
        for (const auto& [pathID, resource] : project.builtinResources) Place(kBuiltinResourcesPath, *resource, pathID);

        m_Writer.AddFile(kMainDataFileName, kGlobalManagerCount);
        for (int slot = 0; slot < kGlobalManagerCount; ++slot) {
            // Path IDs count from 1 here, so slot 0 gets ID 1. An empty slot is skipped, and the
            // later ones keep their IDs.
            if (Draft* manager = project.managers[slot]) Place(kMainDataFileName, *manager, slot + 1);
        }
        for (int index = 0; index < std::ssize(project.levels); ++index) PlaceLevel(index);

        // The roots are part of the result, hence the check below. `m_Placed` is ordered by
        // address, but the result is sorted by instance ID, so addresses do not affect the order
        // in the file.
        for (Draft* draft : project.drafts.CollectReachable({m_Placed.begin(), m_Placed.end()})) {
            if (!m_Placed.contains(draft)) Place(kAssetsFileName, *draft);
        }
    }

    const DataFolderWriter& GetWriter() const { return m_Writer; }
    const std::set<Draft*>& GetPlaced() const { return m_Placed; }

private:
    void PlaceLevel(int index) {
        const std::vector<Draft*>& level = m_Project.levels[index];
        const std::string file = LevelFileName(index);
        m_Writer.AddFile(file);
        for (Draft* draft : level) Place(file, *draft);

        const std::set<Draft*> own(level.begin(), level.end());
        Draft& preload = m_Project.drafts.Create(ClassID::kPreloadData);
        for (Draft* draft : m_Project.drafts.CollectReachable(level)) {
            if (!own.contains(draft)) preload["m_Assets"].Append().Set(draft->GetReference());
        }
        // Placed only now, since placing commits the fields, and a reference appended later would
        // not reach the object.
        Place(PreloadFileName(index), preload);
    }

    void Place(const std::string& file, Draft& draft, std::optional<int32_t> pathID = std::nullopt) {
        draft.Commit();
        m_Placed.insert(&draft);
        if (pathID) {
            m_Writer.Add(file, *pathID, draft.GetObject());
        } else {
            m_Writer.Add(file, draft.GetObject());
        }
    }

    Project& m_Project;
    DataFolderWriter m_Writer;
    std::set<Draft*> m_Placed;
};

/// An earlier build may have had more levels.
void RemoveLevelsFrom(int first, const std::string& folder) {
    // Stops at the first level file that is missing. If the project has three levels, the search
    // starts at index 3, with "level2" and "sharedassets3.assets".
    for (int index = first; IsFileCreated(AppendPathName(folder, LevelFileName(index))); ++index) {
        // The level file goes last because the search looks for it: if a removal fails halfway,
        // the next build still finds the level.
        for (const std::string& file : {PreloadFileName(index), LevelFileName(index)}) {
            const std::string path = AppendPathName(folder, file);
            if (IsFileCreated(path) && !DeleteFileOrDirectory(path)) throw std::runtime_error("cannot remove " + path);
        }
    }
}

void CopyAssemblies(const std::vector<std::string>& files, const BuildFolders& folders) {
    const std::string target = AppendPathName(folders.output, "Managed");
    CreateDirectoryRecursive(target);
    for (const std::string& file : files) {
        std::string bytes;
        const std::string source = AppendPathName(folders.managed, file);
        if (!ReadStringFromFile(bytes, source)) throw std::runtime_error("cannot read " + source);
        ReplaceFile(AppendPathName(target, file), bytes.data(), bytes.size());
    }
}

std::set<std::string> WarnOfFrozenFields(const std::set<Draft*>& drafts) {
    std::set<std::string> warnings;
    for (Draft* draft : drafts) {
        for (const std::string& field : draft->FindFrozenFields()) {
            warnings.insert(
                Format("'%s' of '%s' will be the same in every game, as the build makes its initial value. "
                       "Set it in Awake, or make it private.",
                       field.c_str(), draft->GetClassName().c_str()));
        }
    }
    return warnings;
}

}  // namespace

std::set<std::string> BuildData(const BuildFolders& folders, const std::vector<std::string>& assemblies,
                                const std::string& game) {
    // Declared first and so destroyed last: the project's drafts refer to engine objects, whose
    // classes live only as long as the session.
    const EngineSession engine;
    // A fault in the engine's own classes would else be blamed on the content.
    engine.ThrowOnComplaints();
    Project project(folders, assemblies, game);
    const Layout layout(project);
    engine.ThrowOnComplaints();

    layout.GetWriter().WriteTo(folders.output);
    RemoveLevelsFrom(std::ssize(project.levels), folders.output);
    if (game.empty()) CopyAssemblies(project.assemblyFiles, folders);
    // This comes after writing, because the search replaces the script instances of the placed
    // objects.
    return WarnOfFrozenFields(layout.GetPlaced());
}

}  // namespace vexil
