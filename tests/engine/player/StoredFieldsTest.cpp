/*
 * Guards the stored form of the engine's classes, using the type tree that GenerateTypeTree draws
 * from an object. The first test pins the tree to lists written out here, so a renamed, retyped or
 * moved field shows up as a changed string. The second invents bytes that fit the tree, reads them
 * into an object and expects the same bytes when it is written again. Together they tie the
 * reading and writing code to the tree, and the tree to fixed text.
 */
#include "engine/assets/TransferUtility.h"
#include "engine/audio/AudioLowPassFilter.h"
#include "engine/audio/AudioReverbZone.h"
#include "engine/particles/MeshParticleEmitter.h"
#include "engine/particles/WorldParticleCollider.h"
#include "engine/player/Modules.h"
#include "engine/render/effects/Flare.h"
#include "engine/render/effects/Halo.h"
#include "engine/render/effects/LensFlare.h"
#include "engine/render/effects/Skybox.h"
#include "engine/text/TextMesh.h"
#include "engine/transfer/TypeTree.h"
#include "tests/engine/player/PlayerFixture.h"
#include "tests/support/TestEngine.h"

namespace vexil {
namespace {

using StoredFieldsTest = PlayerFixture;

// Returns the fields as "type name" pairs joined by commas. The object is needed only to generate
// the tree, which outlives it. Only the top level is listed: a struct such as ShadowSettings
// counts as one field, and its members do not appear. The engine has to be running, since the
// class is looked up by name and an object of it is created.
std::string ListFields(const char* className) {
    Object* object = Object::CreateObjectOfClass(Object::ClassNameToID(className));
    TypeTree tree;
    GenerateTypeTree(*object, tree);
    Object::DeleteObject(object);

    std::string fields;
    for (const TypeTree& field : tree.children) fields += (fields.empty() ? "" : ", ") + field.type + " " + field.name;
    return fields;
}

// One pass both writes and reads a class, so no round trip notices two fields that have changed places.
TEST_F(StoredFieldsTest, KeepTheirTypesNamesAndOrder) {
    // Shared beginnings of the lists below. The enabled flag is a UInt8 in a behaviour but a bool
    // in a renderer, so the two cannot be merged.
    const std::string behaviour = "PPtr<GameObject> m_GameObject, UInt8 m_Enabled";
    const std::string renderer =
        "PPtr<GameObject> m_GameObject, bool m_Enabled, bool m_CastShadows, bool m_ReceiveShadows, "
        "UInt8 m_LightmapIndex, Vector4f m_LightmapTilingOffset, vector m_Materials, vector m_SubsetIndices, "
        "PPtr<Transform> m_StaticBatchRoot";
    // The names are stored names and must match to the letter, including those with spaces,
    // brackets or question marks.
    const std::pair<const char*, std::string> classes[] = {
        {"Camera", behaviour + ", UInt32 m_ClearFlags, ColorRGBA m_BackGroundColor, Rectf m_NormalizedViewPortRect, "
                               "float near clip plane, float far clip plane, float field of view, bool orthographic, "
                               "float orthographic size, float m_Depth, BitField m_CullingMask, int m_RenderingPath, "
                               "PPtr<RenderTexture> m_TargetTexture"},
        {"Light", behaviour +
                      ", int m_Type, ColorRGBA m_Color, float m_Intensity, float m_Range, float m_SpotAngle, "
                      "float m_CookieSize, ShadowSettings m_Shadows, PPtr<Texture> m_Cookie, bool m_DrawHalo, "
                      "bool m_ActuallyLightmapped, PPtr<Flare> m_Flare, int m_RenderMode, BitField m_CullingMask, "
                      "int m_Lightmapping"},
        {"MeshRenderer", renderer},
        {"SkinnedMeshRenderer",
         renderer + ", int m_Quality, bool m_UpdateWhenOffscreen, PPtr<Mesh> m_Mesh, vector m_Bones"},
        {"LineRenderer", renderer + ", vector m_Positions, LineParameters m_Parameters, bool m_UseWorldSpace"},
        {"TrailRenderer",
         renderer +
             ", float m_Time, float m_StartWidth, float m_EndWidth, Gradient m_Colors, float m_MinVertexDistance, "
             "bool m_Autodestruct"},
        {"RenderSettings",
         "bool m_Fog, ColorRGBA m_FogColor, int m_FogMode, float m_FogDensity, float m_LinearFogStart, "
         "float m_LinearFogEnd, ColorRGBA m_AmbientLight, PPtr<Material> m_SkyboxMaterial, "
         "float m_HaloStrength, float m_FlareStrength, PPtr<Texture2D> m_HaloTexture, "
         "PPtr<Texture2D> m_SpotCookie"},
        {"EllipsoidParticleEmitter",
         "PPtr<GameObject> m_GameObject, bool m_Enabled, bool m_Emit, float minSize, float maxSize, "
         "float minEnergy, float maxEnergy, float minEmission, float maxEmission, Vector3f worldVelocity, "
         "Vector3f localVelocity, Vector3f rndVelocity, float emitterVelocityScale, Vector3f tangentVelocity, "
         "float angularVelocity, float rndAngularVelocity, bool rndRotation, bool Simulate in Worldspace?, "
         "bool m_OneShot, Vector3f m_Ellipsoid, float m_MinEmitterRange"},
        {"ParticleAnimator",
         "PPtr<GameObject> m_GameObject, bool Does Animate Color?, ColorRGBA colorAnimation[0], "
         "ColorRGBA colorAnimation[1], ColorRGBA colorAnimation[2], ColorRGBA colorAnimation[3], "
         "ColorRGBA colorAnimation[4], Vector3f worldRotationAxis, Vector3f localRotationAxis, "
         "float sizeGrow, Vector3f rndForce, Vector3f force, float damping, bool stopSimulation, "
         "bool autodestruct"},
        {"ParticleRenderer",
         renderer +
             ", float m_CameraVelocityScale, int m_StretchParticles, float m_LengthScale, float m_VelocityScale, "
             "float m_MaxParticleSize, UVAnimation UV Animation"},
        {"Texture2D",
         "string m_Name, int m_Width, int m_Height, int m_CompleteImageSize, int m_TextureFormat, "
         "bool m_MipMap, bool m_IsReadable, bool m_ReadAllowed, int m_ImageCount, int m_TextureDimension, "
         "GLTextureSettings m_TextureSettings, int m_LightmapFormat, TypelessData image data"},
        {"RenderTexture",
         "string m_Name, int m_Width, int m_Height, int m_DepthFormat, int m_ColorFormat, "
         "bool m_IsPowerOfTwo, bool m_IsCubemap, bool m_MipMap, GLTextureSettings m_TextureSettings"},
        {"Material", "string m_Name, PPtr<Shader> m_Shader, VexilPropertySheet m_SavedProperties"},
        {"Animation",
         behaviour +
             ", PPtr<AnimationClip> m_Animation, vector m_Animations, int m_WrapMode, bool m_PlayAutomatically, "
             "bool m_AnimatePhysics, bool m_AnimateOnlyIfVisible"},
        {"GUIText",
         behaviour +
             ", string m_Text, SInt16 m_Anchor, SInt16 m_Alignment, Vector2f m_PixelOffset, float m_LineSpacing, "
             "float m_TabSize, PPtr<Font> m_Font, PPtr<Material> m_Material, int m_FontSize, int m_FontStyle, "
             "bool m_PixelCorrect"},
        {"GUITexture", behaviour +
                           ", PPtr<Texture> m_Texture, ColorRGBA m_Color, Rectf m_PixelInset, int m_LeftBorder, "
                           "int m_RightBorder, int m_TopBorder, int m_BottomBorder"},
    };
    ASSERT_TRUE(Start({}));
    // A mismatch names its class and the loop goes on, so one run shows all the classes that have
    // changed.
    for (const auto& [name, fields] : classes) EXPECT_EQ(ListFields(name), fields) << name;
}

/// Stored bytes for a layout, in which every array has one element and no two numbers in a row are alike.
void Invent(const TypeTree& node, std::vector<uint8_t>& bytes) {
    if (node.isArray) {
        // The element count, 1, as four bytes with the lowest first. The tree describes an array
        // by two children, the count and then the element, so only the second is filled in by the
        // recursion.
        bytes.insert(bytes.end(), {1, 0, 0, 0});
        Invent(node.children[1], bytes);
    } else if (node.type.starts_with("PPtr")) {
        // References stay zero, because an invented one would point at an object that does not
        // exist.
        bytes.resize(bytes.size() + node.byteSize);
    } else if (node.children.empty()) {
        const size_t start = bytes.size();
        bytes.resize(start + node.byteSize);
        // The field's index in the tree goes into its lowest byte and the rest stay zero: index 7
        // in four bytes gives 7, 0, 0, 0. A single byte may be a bool, which can hold only 0 or 1,
        // so there index 7 gives 1 and its neighbour 8 gives 0.
        bytes[start] = node.byteSize == 1 ? node.index % 2 : node.index;
    } else {
        for (const TypeTree& child : node.children) Invent(child, bytes);
    }
    // Pads with zeros to a multiple of four, as the layout asks: 5 bytes become (5 + 3) / 4 * 4 =
    // 8, while 8 stay 8. This applies to arrays and structs as well as to single fields, so it
    // follows all the branches.
    if (node.metaFlags & kMetaAlignAfter) bytes.resize((bytes.size() + 3) / 4 * 4);
}

// Two names for one member, or a layout that differs from what is read, lose something on the way.
TEST(StoredFields, ComeBackAsTheirLayoutDescribesThem) {
    TestEngine engine([] {
        RegisterUsedClasses();
        // Registered on top of the player's own classes, so that the search below can find these
        // too.
        UseClass<AudioLowPassFilter, AudioReverbZone, Flare, Halo, LensFlare, MeshParticleEmitter, Skybox, TextMesh,
                 WorldParticleCollider>();
    });
    std::vector<ClassID> classes = Object::FindDerivedClasses(ClassID::kComponent, true);
    // These are not components, so the search for derived classes does not return them.
    classes.insert(classes.end(), {ClassID::kFlare, ClassID::kLightmapSettings, ClassID::kRenderSettings});
    for (const ClassID id : classes) {
        if (id == ClassID::kMonoBehaviour) continue;  // Its fields are its script's.
        // Adds the class name to any failure below.
        SCOPED_TRACE(Object::GetClassInfo(id)->name);
        Object* object = Object::CreateObjectOfClass(id);
        TypeTree tree;
        GenerateTypeTree(*object, tree);
        std::vector<uint8_t> invented, written;
        Invent(tree, invented);
        ReadObjectFromVector(*object, invented);
        // With nothing to remap, this pass over the references must leave the object as it was
        // read.
        RemapPPtrsInObject(*object, {}, kRemapNone);
        WriteObjectToVector(*object, written);
        // Compares byte for byte. If fields with the indices 4 and 5 shared one member, the second
        // read would overwrite the first and both would come back as 5. A field missing from the
        // reading or writing code would shift or shorten the rest.
        EXPECT_EQ(written, invented);
        Object::DeleteObject(object);
    }
    // Checked once for all classes: creating, reading and writing them must not log a single
    // message.
    EXPECT_EQ(engine.log.Text(), "");
}

}  // namespace
}  // namespace vexil
