/*
 * Compares the registered class hierarchy with a written table of names, IDs, bases and abstract
 * marks. The player is started so that its classes are registered, then each class is appended to
 * the line of its direct base, and the two maps must be equal. A class that is added, dropped,
 * renamed, renumbered or moved to another base changes a line.
 */
#include <map>

#include "tests/engine/player/PlayerFixture.h"

namespace vexil {
namespace {

using ClassListTest = PlayerFixture;

// Data files store these numbers.
TEST_F(ClassListTest, HoldsExactlyTheseClasses) {
    // Under each base, its direct subclasses with their IDs. A star marks an abstract class.
    const std::map<std::string, std::string> expected = {
        {"Object", "GameManager* 9, EditorExtension 18"},
        {"GameManager", "LevelGameManager* 3, GlobalGameManager* 6"},
        {"LevelGameManager", "Scene 29, RenderSettings 104, HaloManager 127, LightmapSettings 157"},
        {"GlobalGameManager",
         "TimeManager 5, AudioManager 11, InputManager 13, RenderManager 30, QualitySettings 47, "
         "NotificationManager 52, PhysicsManager 55, AnimationManager 71, TagManager 78, ScriptMapper 94, "
         "DelayedCallManager 98, MonoManager 116, PlayerSettings 129, BuildSettings 141, ResourceManager 147, "
         "NetworkManager 149, MasterServerInterface 155"},
        {"EditorExtension", "GameObject 1, Component 2, NamedObject* 130"},
        {"Component",
         "Transform 4, Behaviour* 8, ParticleAnimator 12, Renderer* 25, MeshFilter 33, Rigidbody 54, Collider* 56, "
         "Joint* 57, ParticleEmitter* 88"},
        {"Behaviour",
         "Camera 20, RenderLayer* 67, ConstantForce 75, Light 108, Animation 111, MonoBehaviour 114, GUIElement* 133, "
         "NetworkView 148, AudioBehaviour* 180"},
        {"RenderLayer", "GUILayer 92, FlareLayer 124"},
        {"GUIElement", "GUITexture 131, GUIText 132"},
        {"AudioBehaviour", "AudioListener 81, AudioSource 82"},
        {"Renderer",
         "MeshRenderer 23, ParticleRenderer 26, TrailRenderer 96, LineRenderer 120, SkinnedMeshRenderer 137"},
        {"Collider", "MeshCollider 64, BoxCollider 65, SphereCollider 135, CharacterController 143"},
        {"Joint", "HingeJoint 59"},
        {"ParticleEmitter", "EllipsoidParticleEmitter 15"},
        {"NamedObject",
         "Material 21, Texture* 27, Mesh 43, TextAsset 49, AnimationClip 74, AudioClip 83, Font 128, AssetBundle 142, "
         "PreloadData 150"},
        {"Texture", "Texture2D 28, RenderTexture 84"},
        {"Texture2D", "Cubemap 89"},
        {"TextAsset", "Shader 48, MonoScript 115"},
    };

    // An empty author function will do, since only the registration matters here.
    ASSERT_TRUE(Start({}));
    std::map<std::string, std::string> registered;
    // `false` includes abstract classes. The lines are compared as text, so the IDs have to come
    // in ascending order, as they do in the table.
    for (const ClassID id : Object::FindDerivedClasses(ClassID::kObject, false)) {
        const ClassInfo& info = *Object::GetClassInfo(id);
        // Object has no base and appears only as a key. Probe is registered by the fixture and has
        // no place in the table.
        if (!info.base || id == Probe::kClassID) continue;
        // The first subclass makes the entry, so a class without subclasses has no line in either
        // map.
        std::string& subclasses = registered[info.base->name];
        if (!subclasses.empty()) subclasses += ", ";
        // Texture, which is abstract and has ID 27, becomes "Texture* 27" in the line of
        // NamedObject.
        subclasses += info.name + (info.isAbstract ? "* " : " ") + std::to_string(static_cast<int>(id));
    }
    EXPECT_THAT(registered, testing::ContainerEq(expected));
}

}  // namespace
}  // namespace vexil
