#pragma once

#include <set>
#include <string>
#include <vector>

namespace vexil {

/// Absolute paths of the folders of one build.
struct BuildFolders {
    std::string content;    ///< Holds "project.yaml".
    std::string resources;  ///< The sources of the built-in resources.
    std::string managed;    ///< The compiled assemblies.
    std::string output;     ///< The data folder to fill.
};

/// Turns sources into a data folder; the same sources give the same bytes. Throws on the first fault, a SourceError
/// if it lies in a source. No engine may be running in the process.
///
/// `assemblies` hold the scripts. They are copied, unless the folder belongs to a `game`: its executable brings those
/// that it was linked with. The game's name is also its `productName`, if the project gives none.
///
/// "mainData" holds the global managers and the first level, "level<n>" the others. All assets and prefabs that are
/// in use lie in one shared file, and each level's "sharedassets<n>.assets" lists those to load with it.
/// The files of levels that the project no longer has are removed.
///
/// Answers warnings: what is no fault, but hardly meant.
std::set<std::string> BuildData(const BuildFolders& folders, const std::vector<std::string>& assemblies,
                                const std::string& game = "");

}  // namespace vexil
