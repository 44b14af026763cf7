#pragma once

#include <functional>
#include <map>

#include "platform/storage/SavedFile.h"
#include "platform/storage/ValueList.h"

namespace vexil {

/// Small typed values under text keys. Once it has a file, it keeps them across runs. Main thread only, but for
/// `Find`.
class PreferenceStore {
public:
    /// How long, in seconds, a change may wait for `SaveIfDue`.
    static constexpr double kSaveDelay = 1;

    /// Takes its values from the file from now on. A missing file is an empty store; a damaged one is set aside.
    void Open(const std::string& path);

    /// Nothing if the key holds nothing.
    std::optional<StoredValue> Find(const std::string& key) const;
    void Set(const std::string& key, StoredValue value);
    void Remove(const std::string& key);

    /// Runs `observer` inside every later `Set` of the key, even of an unchanged value; an empty one stops that.
    /// It may itself use the store.
    void Observe(const std::string& key, std::function<void()> observer);

    /// Writes any changes now. False, with an error logged, if that fails.
    bool Sync();
    /// Writes the changes that have waited long enough. To be called often.
    void SaveIfDue();

private:
    bool Load(std::string_view bytes);
    std::string Archive() const;
    void NoteChange();

    std::map<std::string, StoredValue> m_Values;
    std::map<std::string, std::function<void()>> m_Observers;
    SavedFile m_File;
    std::optional<double> m_SaveTime;  ///< Absent while nothing has changed.
};

/// The store behind the scripts' preferences. It has no file until the application opens one.
PreferenceStore& GetPreferenceStore();

}  // namespace vexil
