#pragma once

#include <memory>
#include <string>
#include <vector>

namespace vexil {

class AssetBundle;

/// A download whose files the persistent manager can read under their names, for as long as it lives. It must end on
/// the main thread.
class PackageSource {
public:
    virtual ~PackageSource() = default;

    /// Leaves out those whose names were taken by a file that was open already.
    const std::vector<std::string>& GetOpenFiles() const { return m_OpenFiles; }

protected:
    /// For the destructor of a subclass, before the bytes go.
    void CloseFiles() const;

    std::vector<std::string> m_OpenFiles;
};

/// Loads the bundle among the files of a package, which keeps the package from then on. Null if there is none.
AssetBundle* LoadAssetBundle(std::shared_ptr<const PackageSource> package);

}  // namespace vexil
