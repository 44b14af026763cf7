#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

namespace vexil {

class AssetBundle;

/// A download whose files the persistent manager can read for as long as it lives. It must end on the main thread.
class PackageSource {
public:
    virtual ~PackageSource() = default;

    /// The paths in the persistent manager, by name in the package.
    const std::map<std::string, std::string>& GetPaths() const { return m_Paths; }

protected:
    /// Gives the package its place in the persistent manager. False, with an error, if a name is one of the game's.
    bool AddFiles(const std::vector<std::string>& names);
    /// For the destructor of a subclass, before the bytes go.
    void RemoveFiles() const;

private:
    std::map<std::string, std::string> m_Paths;
};

/// Loads the bundle among the files of a package, which keeps the package from then on. Null, with an error,
/// if there is none.
AssetBundle* LoadAssetBundle(std::shared_ptr<const PackageSource> package);

}  // namespace vexil
