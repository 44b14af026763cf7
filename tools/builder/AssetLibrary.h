#pragma once

#include <map>

#include "engine/graphics/shader/language/ParserRecords.h"
#include "tools/art/Model.h"
#include "tools/art/Picture.h"
#include "tools/builder/Draft.h"
#include "tools/yaml/SourceNode.h"

namespace vexil {

/// The assets of one build, by the names that sources use for them. A name is unique together with the class.
class AssetLibrary {
public:
    struct Entry {
        std::string name;
        Draft* draft;
    };

    explicit AssetLibrary(DraftSet& drafts) : m_Drafts(drafts) {}

    /// A new asset. In the game it goes by the part of `name` after the last "/". `place` is where it comes from.
    Draft& Add(ClassID classID, const std::string& name, const std::string& place);

    /// Gives an asset a further name.
    void AddName(Draft& asset, const std::string& name, const std::string& place);

    /// The assets of a class whose names match `pattern`, in which "*" stands for any text, in the order added.
    std::vector<Entry> Find(const std::string& pattern, const std::string& className) const;

    /// The same for a name in a source, which must match something.
    std::vector<Draft*> Require(const SourceNode& pattern, const std::string& className) const;

    const std::vector<Entry>& GetEntries() const { return m_Entries; }
    DraftSet& GetDrafts() const { return m_Drafts; }

    /// The models with bones, by the name of their mesh.
    std::map<std::string, Model> skinnedModels;
    std::map<const Draft*, ShaderLang::ParserShader> shaders;
    std::map<const Draft*, Picture> picturesWithoutMipMaps;

private:
    DraftSet& m_Drafts;
    std::vector<Entry> m_Entries;
};

/// Whether `name` matches `pattern`, in which "*" stands for any text.
bool MatchesPattern(std::string_view name, std::string_view pattern);

}  // namespace vexil
