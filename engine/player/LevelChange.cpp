#include "engine/player/LevelChange.h"

#include "audio/System.h"
#include "engine/assets/PersistentManager.h"
#include "engine/assets/TransferUtility.h"
#include "engine/audio/AudioManager.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/texture/RenderTexture.h"
#include "engine/particles/ParticleRandom.h"
#include "engine/render/culling/Culler.h"
#include "engine/render/lights/LightmapSettings.h"
#include "engine/render/renderers/Renderer.h"
#include "engine/scene/GameObject.h"
#include "engine/scene/Transform.h"
#include "engine/scene/World.h"
#include "engine/scene/lifetime/GarbageCollectSharedAssets.h"
#include "engine/scene/lifetime/Levels.h"
#include "engine/scene/messages/Messages.h"
#include "engine/scene/time/DelayedCallManager.h"
#include "engine/scene/time/TimeManager.h"
#include "engine/settings/BuildSettings.h"
#include "engine/settings/QualitySettings.h"
#include "engine/text/TextMeshGenerator2.h"
#include "platform/overlay/Keyboard.h"

namespace vexil {
namespace {

/// Carries the kept objects, and all that belongs to them, across a level change.
class Survivors {
public:
    /// Marks them no-save, which spares them, and deactivates them, which takes them out of the level's managers.
    void Shelter() {
        std::set<InstanceID>& kept = GetLevelState().keptObjects;
        std::erase_if(kept, [](InstanceID id) { return !Object::FindLoadedObject(id); });

        std::set<InstanceID> reached;
        for (const InstanceID id : kept) {
            // Collecting may load objects whose scripts destroy others.
            if (Object* object = Object::FindLoadedObject(id)) CollectPPtrs(*object, reached);
        }
        for (const InstanceID id : reached) {
            if (Object* object = Object::FindLoadedObject(id)) ShelterObject(*object);
        }
        for (const InstanceID id : kept) {
            if (Object* object = Object::FindLoadedObject(id)) LeaveDoomedParent(*object);
        }
    }

    void RestoreHideFlags() const {
        for (const PPtr<Object> reference : m_Marked) {
            Object* object = reference.GetIfLoaded();
            if (object) object->Object::SetHideFlags(object->GetHideFlags() & ~kHideFlagNoSave);
        }
    }

    void Reactivate() const {
        for (const PPtr<GameObject> reference : m_Deactivated) {
            if (GameObject* gameObject = reference.GetIfLoaded()) gameObject->Activate();
        }
    }

private:
    void ShelterObject(Object& object) {
        if (!object.IsNoSave()) {
            // Not the virtual setter: a game object's would overwrite the flags of its components.
            object.Object::SetHideFlags(object.GetHideFlags() | kHideFlagNoSave);
            m_Marked.emplace_back(&object);
        }
        GameObject* gameObject = ObjectCast<GameObject>(&object);
        if (gameObject && gameObject->IsActive()) {
            m_Deactivated.emplace_back(gameObject);
            gameObject->DeactivateComponents(DeactivateOperation::kLevelLoad);
        }
    }

    /// A parent that is not kept would take the object along.
    static void LeaveDoomedParent(Object& object) {
        const Component* component = ObjectCast<Component>(&object);
        const GameObject* owner = component ? component->GetGameObject() : ObjectCast<GameObject>(&object);
        Transform* transform = owner ? owner->FindComponent<Transform>() : nullptr;
        const Transform* parent = transform ? transform->GetParent() : nullptr;
        if (parent && !parent->IsNoSave()) transform->SetParent(nullptr);
    }

    std::vector<PPtr<Object>> m_Marked;
    std::vector<PPtr<GameObject>> m_Deactivated;
};

/// A level's objects are never read again. A downloaded file stays open, because it could not be opened again.
void CloseLevelFile(const std::string& path) {
    PersistentManager& persistent = AccessPersistentManager();
    if (!persistent.IsStreamLoaded(path)) persistent.CloseFile(path);
}

void AwakenLevel(const std::string& levelPath, std::span<const InstanceID> levelManagers) {
    RebuildManagerTable(levelManagers);
    AccessPersistentManager().IntegrateAllThreadedObjects();
    CloseLevelFile(levelPath);
}

void StartLevel() {
    GameManager* physics = GetManagerFromContext(kPhysicsManagerIndex);
    if (physics) physics->AwakeAfterLoad(AwakeMode::kDefault);
    GetQualitySettings().ApplySettings();
}

void DestroySceneObjects() {
    FlushAllCullers();
    DestroySceneGameObjects();
    DestroyLevelManagers();
    CallManager(kPhysicsManagerIndex, &GameManager::AfterWorldDestroyed);
}

/// Drops what was cached for the old level and brings the new one's output up to date. Particles wait for the frame,
/// because scripts have yet to place the emitters.
void ResetAfterLevelLoad() {
    TextMeshGenerator2::ClearCache();
    RenderTexture::ReleaseAll();
    if (gGfxDevice) gGfxDevice->InvalidateState();
    if (ScriptHeap* heap = GetScriptHeap()) heap->CollectGarbage();
    Renderer::UpdateAllRenderers();
}

void FinishSingleLevelLoad(const std::string& levelPath, std::span<const InstanceID> levelManagers) {
    AwakenLevel(levelPath, levelManagers);
    ValidateManagerTable();
    GarbageCollectSharedAssets();
    ResetAfterLevelLoad();
    StartLevel();
}

}  // namespace

void CompleteLevelLoad(int levelIndex, const std::string& levelPath, std::span<const InstanceID> levelManagers) {
    HideKeyboard();

    GetLevelState().isBeingLeft = true;
    Survivors survivors;
    survivors.Shelter();
    DestroySceneObjects();
    survivors.RestoreHideFlags();
    GetLevelState().isBeingLeft = false;

    GetLevelState().loadedLevel = levelIndex;
    GetLevelState().loadedFile = levelPath;
    FinishSingleLevelLoad(levelPath, levelManagers);
    survivors.Reactivate();
    GetTimeManager().DidLoadLevel();
    // The next frame would make up for the load and the first picture, and moving objects would leap.
    GetTimeManager().TakeFixedDeltaNextUpdate();
    // Without a device, the time of the load passes only now, and the new level's sounds must not be late by it.
    GetAudioManager().GetSystem().update();
    ResetParticleRandomSeeds();

    // Kept objects often hand something on in this message, so the new scripts must be awake by then.
    GetDelayedCallManager().Update(kCallAfterLevelLoad);
    SendMessageToAllGameObjects(messages::kOnLevelWasLoaded, MessageData::Integer(levelIndex));
}

void FinishMainDataLoad(std::span<const InstanceID> levelManagers) {
    DestroyLevelManagers();
    AwakenLevel(kMainDataFileName, levelManagers);
    StartLevel();
}

void FinishAdditiveLevelLoad(const std::string& levelPath, std::span<const InstanceID> loadedObjects) {
    MergeAdditiveLevelLightmaps(loadedObjects);
    CloseLevelFile(levelPath);
}

}  // namespace vexil
