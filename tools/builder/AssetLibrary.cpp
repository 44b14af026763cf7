/*
 * Keeps the drafts of one build under the names that sources give them, and finds them by pattern.
 * Adding creates a draft in the shared set and then records its name, so an asset with a further
 * name has a further entry. Lookups filter these entries by name and class, and the strict variant
 * reports an empty result through the source node that asked.
 */
#include "tools/builder/AssetLibrary.h"

#include "base/text/PathNames.h"

namespace vexil {

// A star first stands for nothing and, if that fails, swallows one character and stays in the
// pattern. "a*c" on "abc" tries "c" against "bc", fails, and then lets the star take the "b".
bool MatchesPattern(std::string_view name, std::string_view pattern) {
    if (pattern.empty()) return name.empty();
    const std::string_view rest = pattern.substr(1);
    if (pattern[0] == '*' && MatchesPattern(name, rest)) return true;
    if (name.empty()) return false;
    if (pattern[0] == '*') return MatchesPattern(name.substr(1), pattern);
    return pattern[0] == name[0] && MatchesPattern(name.substr(1), rest);
}

Draft& AssetLibrary::Add(ClassID classID, const std::string& name, const std::string& place) {
    Draft& asset = m_Drafts.Create(classID);
    asset["m_Name"].Set(GetLastPathNameComponent(name));
    AddName(asset, name, place);
    return asset;
}

void AssetLibrary::AddName(Draft& asset, const std::string& name, const std::string& place) {
    const ClassID classID = asset.GetObject().GetClassID();
    for (const Entry& entry : m_Entries) {
        if (entry.name == name && entry.draft->GetObject().GetClassID() == classID) {
            throw SourceError(place + ": there is a " + asset.GetClassName() + " named '" + name + "' already");
        }
    }
    m_Entries.push_back({name, &asset});
}

std::vector<AssetLibrary::Entry> AssetLibrary::Find(const std::string& pattern, const std::string& className) const {
    std::vector<Entry> found;
    for (const Entry& entry : m_Entries) {
        // To the engine, scripts and shaders are texts, too, but who asks for the text "Dialogue" means neither.
        const bool isUnasked = className == "TextAsset" && entry.draft->GetClassName() != className;
        if (!isUnasked && MatchesPattern(entry.name, pattern) && entry.draft->IsA(className)) found.push_back(entry);
    }
    return found;
}

std::vector<Draft*> AssetLibrary::Require(const SourceNode& pattern, const std::string& className) const {
    std::vector<Draft*> assets;
    // An asset with two names that match is in the result twice.
    for (const Entry& entry : Find(pattern.Text(), className)) assets.push_back(entry.draft);
    if (assets.empty()) pattern.Fail("there is no " + className + " named '" + pattern.Text() + "'");
    return assets;
}

}  // namespace vexil
