#pragma once

namespace vexil {

class Component;

/// What the unused-asset collection needs of the script runtime. Every `Component` here is a script component.
class ScriptHeap {
public:
    /// Runs a full collection of the managed heap.
    virtual void CollectGarbage() = 0;

    /// Gives an object without a game object its disable calls. False if that destroyed it.
    virtual bool PrepareScriptableObjectUnload(Component& scriptObject) = 0;

    /// Replaces a script instance that the managed collector took.
    virtual void RecreateScriptInstance(Component& scriptComponent) = 0;

protected:
    ~ScriptHeap() = default;
};

/// Must be set for as long as script components exist.
void SetScriptHeap(ScriptHeap* heap);
/// Null while no script runtime runs.
ScriptHeap* GetScriptHeap();

/// Unloads every object that nothing uses, and closes the data files.
///
/// In use are the scene, the managers, bundles, no-save objects, with `keepObjectsHeldByScripts` whatever scripts can
/// still reach, and all that these refer to. The others get no destroy message; those that came from a file load again
/// when they are next needed. Main thread only, while no load is under way.
void GarbageCollectSharedAssets(bool keepObjectsHeldByScripts = true);

}  // namespace vexil
