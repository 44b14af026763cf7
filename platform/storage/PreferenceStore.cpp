/*
 * Holds the values in a sorted map and writes them to the file as one archive. A change only sets
 * a time for saving; `SaveIfDue` compares that time with the clock and leaves the writing to
 * `Sync`. The mutex lets other threads look values up while the main thread changes them.
 */
#include "platform/storage/PreferenceStore.h"

#include <mutex>

#include "base/Clock.h"

namespace vexil {
namespace {

/// Held for changes of the values, and for reads of any thread but the main one.
std::mutex gValuesMutex;

}  // namespace

void PreferenceStore::Open(const std::string& path) {
    m_Values.clear();
    m_File.Open(path, [this](std::string_view bytes) { return Load(bytes); });
    m_SaveTime.reset();
}

bool PreferenceStore::Load(std::string_view bytes) {
    const std::optional<ValueList> keysAndValues = UnarchiveValues(bytes);
    // Keys and values alternate in the list, so an odd count means that a key has lost its value.
    if (!keysAndValues || keysAndValues->size() % 2 != 0) return false;
    for (size_t i = 0; i < keysAndValues->size(); i += 2)
        m_Values[ToText((*keysAndValues)[i])] = (*keysAndValues)[i + 1];
    return true;
}

// The map is sorted by key, so equal values give equal bytes, and `SavedFile::Save` can tell that
// there is nothing to write.
std::string PreferenceStore::Archive() const {
    ValueList keysAndValues;
    for (const auto& [key, value] : m_Values) {
        keysAndValues.emplace_back(key);
        keysAndValues.push_back(value);
    }
    return ArchiveValues(keysAndValues);
}

std::optional<StoredValue> PreferenceStore::Find(const std::string& key) const {
    const std::lock_guard lock(gValuesMutex);
    const auto found = m_Values.find(key);
    return found == m_Values.end() ? std::nullopt : std::optional(found->second);
}

void PreferenceStore::Set(const std::string& key, StoredValue value) {
    {
        const std::lock_guard lock(gValuesMutex);
        // The lock ends with this block. The observer below may call `Find` or `Set`, which would
        // lock the same mutex a second time.
        m_Values.insert_or_assign(key, std::move(value));
    }
    NoteChange();

    // A copy runs, because the observer may replace itself.
    const auto observer = m_Observers.find(key);
    if (observer != m_Observers.end() && observer->second) std::function(observer->second)();
}

void PreferenceStore::Remove(const std::string& key) {
    const std::lock_guard lock(gValuesMutex);
    // Removing a key that is not there schedules no save.
    if (m_Values.erase(key) > 0) NoteChange();
}

void PreferenceStore::Observe(const std::string& key, std::function<void()> observer) {
    m_Observers[key] = std::move(observer);
}

void PreferenceStore::NoteChange() {
    // The first change sets the time and later ones do not put it off. Changes at 10.0 and 10.8
    // are both written by the first `SaveIfDue` from 11.0 on.
    if (!m_SaveTime) m_SaveTime = TimeSinceLaunch() + kSaveDelay;
}

bool PreferenceStore::Sync() {
    m_SaveTime.reset();
    return m_File.Save(Archive());
}

void PreferenceStore::SaveIfDue() {
    if (m_SaveTime && TimeSinceLaunch() >= *m_SaveTime) Sync();
}

PreferenceStore& GetPreferenceStore() {
    static PreferenceStore store;
    return store;
}

}  // namespace vexil
