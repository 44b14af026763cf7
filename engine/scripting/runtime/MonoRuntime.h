#pragma once

#include <initializer_list>
#include <string>
#include <vector>

// The life of the managed runtime. It starts at most once in a process.

namespace vexil {

/// Makes the runtime use only the machine code that is linked into the executable. Call it before
/// `InitializeMonoRuntime`; without it the runtime compiles scripts as they run, which suits tools.
/// `vexil_link_assemblies` defines it for each executable.
void RegisterAOTModules();
void RegisterAOTModules(std::initializer_list<void**> modules);

/// Starts the runtime and registers the internal calls. The first search folder holds the class library and the
/// assemblies that the `MonoManager` names. If the runtime runs already, nothing happens.
bool InitializeMonoRuntime(const std::vector<std::string>& searchFolders, const std::string& configurationFolder);

/// Ends the process, with the status that scripts have set. The runtime would first wait for the threads that scripts
/// have started, perhaps for ever, so it is not asked.
[[noreturn]] void EndProcess();

bool IsMonoRuntimeRunning();

/// The first search folder.
const std::string& GetManagedFolder();
/// Whether it is one of the search folders, letter for letter.
bool IsPlatformAssemblyFolder(const std::string& folder);

/// A thread other than the main one must be attached while it touches managed objects. Both do nothing without a
/// runtime.
void AttachThreadToMonoRuntime();
void DetachThreadFromMonoRuntime();

/// Runs a full collection of the managed heap.
void CollectManagedGarbage();

}  // namespace vexil
