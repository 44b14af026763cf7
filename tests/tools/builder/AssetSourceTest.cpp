/*
 * Tests that build small projects from source text and look at what the running engine makes of
 * them: shaders, meshes, materials, fonts, animation clips and sounds. A test usually writes its
 * YAML, SVG or shader sources through the fixture's content, starts a level with Play, and then
 * inspects engine objects, found by resource path, by built-in name or in the scene. Sources and
 * project settings have to be written before Play, because the level is made from them. Tests that
 * depend on time create a ManualClock before Play and step it by hand, so that the expected poses
 * and samples are exact. The last test starts no level but calls Build directly and checks the
 * message of the error it throws.
 */
#include <cmath>

#include "base/Clock.h"
#include "base/math/Intersection.h"
#include "base/text/PathNames.h"
#include "engine/animation/Animation.h"
#include "engine/animation/AnimationClip.h"
#include "engine/assets/BuiltinResources.h"
#include "engine/assets/PersistentManager.h"
#include "engine/assets/ResourceManager.h"
#include "engine/assets/loading/PreloadData.h"
#include "engine/audio/AudioManager.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/shader/ScriptMapper.h"
#include "engine/graphics/shader/Shader.h"
#include "engine/graphics/texture/Texture2D.h"
#include "engine/mesh/Mesh.h"
#include "engine/render/renderers/SkinnedMeshRenderer.h"
#include "engine/scene/lifetime/Cloning.h"
#include "engine/text/Font.h"
#include "tests/support/TestSounds.h"
#include "tests/tools/builder/BuilderFixture.h"
#include "tools/yaml/SourceNode.h"

namespace vexil {
namespace {

using AssetSources = BuilderFixture;

// Takes the first object found under the path. A path that matches nothing makes at(0) throw and
// so ends the test with an exception, but a match of another type is not reported: T must fit what
// the test declared under resources in its project.
template <class T>
T& LoadResource(const std::string& path) {
    return *ObjectCast<T>(GetResourceManager().FindResourcesByPath(path).at(0).Dereference());
}

// Goes by the files in the resource folder instead of a fixed list, so a new built-in shader is
// covered as soon as its file is there. The check that the folder is not empty keeps a wrong path
// from passing with no shader tested.
TEST_F(AssetSources, EveryBuiltinShaderRunsOnTheDevice) {
    Play("objects: {}");
    std::set<std::string> files;
    GetFolderContentsAtPath(RESOURCES_FOLDER "/shaders", files);
    ASSERT_FALSE(files.empty());
    for (const std::string& file : files) {
        const std::string name = GetLastPathNameComponent(file);
        const auto* shader = GetBuiltinResource<Shader>(name);
        // The built-in table is asked by file name with its extension, the script mapper by the
        // name without it. A shader absent from the first must be found by the second, where the
        // file name has to equal the shader's name.
        if (!shader) shader = GetScriptMapper()->FindShader(DeletePathNameExtension(name));  // Only games use it.
        ASSERT_TRUE(shader) << file;
        EXPECT_TRUE(shader->IsSupported()) << file;
        // The name written inside the shader must lead back to the same object. If two files
        // declared the same name, the lookup could return only one of them and the other would
        // fail here.
        EXPECT_EQ(GetScriptMapper()->FindShader(shader->GetName()), shader) << file;
    }
    EXPECT_EQ(GetBuiltinResource<Material>("Default-Diffuse.mat")->GetShader().GetName(), "Diffuse");
    EXPECT_EQ(log.Text(), "");
}

// Adds up the signed volumes of the tetrahedra between the origin and each triangle. For a closed
// mesh wound outwards the sum is the enclosed volume, wherever the origin lies, so a missing or
// reversed face shows up as a wrong total.
TEST_F(AssetSources, PrimitivesFaceOutwardsAndEncloseTheirVolumes) {
    Play("objects: {}");
    constexpr float kPi = 3.14159265f;
    // The sizes behind the numbers: a cube of side 1, a ball of radius 0.5 (4/3 * pi * 0.125 = pi
    // / 6), a cylinder of that radius and height 2 (pi * 0.25 * 2 = pi / 2), and a capsule made of
    // the ball and a cylinder of height 1. The flat plane encloses nothing.
    const std::pair<const char*, float> volumes[] = {{"Cube.fbx", 1},
                                                     {"New-Sphere.fbx", kPi / 6},
                                                     {"New-Cylinder.fbx", kPi / 2},
                                                     {"New-Capsule.fbx", kPi / 6 + kPi / 4},
                                                     {"New-Plane.fbx", 0}};
    for (const auto& [name, expected] : volumes) {
        const MeshGeometry& geometry = GetBuiltinResource<Mesh>(name)->GetGeometry();
        const std::vector<uint32_t>& corners = geometry.collisionTriangles;
        ASSERT_FALSE(corners.empty()) << name;
        float volume = 0;
        for (size_t i = 0; i < corners.size(); i += 3) {
            const Vector3f& a = geometry.vertices[corners[i]];
            // The cross product points to the side from which the triangle is seen and is twice
            // its area long. The strict comparison with the stored normal therefore refuses both a
            // triangle wound the wrong way and one without area.
            const Vector3f front = Cross(geometry.vertices[corners[i + 1]] - a, geometry.vertices[corners[i + 2]] - a);
            ASSERT_GT(Dot(front, geometry.normals[corners[i]]), 0) << name;
            // Nor are pictures mirrored or upside down.
            const Vector2f& uv = geometry.uv[corners[i]];
            const Vector2f up = geometry.uv[corners[i + 1]] - uv, across = geometry.uv[corners[i + 2]] - uv;
            // Compares the winding in the picture with the winding in space. With up = (0, 1) and
            // across = (1, 0) it reads 0 <= 1 and passes; mirrored, across = (-1, 0) gives 0 <= -1
            // and fails. Equality is allowed, so a triangle that covers no area of the picture
            // passes.
            ASSERT_LE(up.x * across.y, up.y * across.x) << name;
            volume += Dot(a, front) / 6;
        }
        // Flat triangles inscribed in a round body enclose slightly less than it does, hence the 3
        // percent. The plane's expected 0 makes its tolerance 0 as well, so its sum must be
        // exactly zero.
        EXPECT_NEAR(volume, expected, 0.03f * expected) << name;
    }

    // A planet's map has its equal steps of latitude where they belong.
    const MeshGeometry& planet = GetBuiltinResource<Mesh>("New-Sphere.fbx")->GetGeometry();
    // The v coordinate has to be proportional to the latitude, not to the height: v = 0.5 is the
    // equator at y = 0, v = 0.75 is 45 degrees north at y = 0.354, and v = 1 is the pole at y =
    // 0.5.
    for (size_t i = 0; i < planet.vertices.size(); ++i) {
        EXPECT_NEAR(planet.vertices[i].y, 0.5f * std::sin(kPi * (planet.uv[i].y - 0.5f)), 1e-5f);
    }

    // A coin shows its picture upright on both ends.
    const MeshGeometry& coin = GetBuiltinResource<Mesh>("New-Cylinder.fbx")->GetGeometry();
    for (size_t i = 0; i < coin.vertices.size(); ++i) {
        const Vector3f& place = coin.vertices[i];
        // Only the ends are checked here. Vertices of the side have a normal with no vertical part
        // and are skipped.
        if (coin.normals[i].y == 0) continue;
        // Multiplying by y turns the picture round for the lower end, which is seen from the other
        // side. With the ends at y = 1 and y = -1, the right edge u = 1 lies at x = 0.5 on top and
        // at x = -0.5 below.
        EXPECT_NEAR(coin.uv[i].x, 0.5f + place.x * place.y, 1e-5f);
        EXPECT_NEAR(coin.uv[i].y, 0.5f + place.z, 1e-5f);
    }
}

TEST_F(AssetSources, MaterialsCarryTheirPicturesAndProperties) {
    // The empty folder name puts the resources at the root, so LoadResource finds them by their
    // bare names. 'Glow [1]' is left out on purpose of the checks below: it is reached only
    // through the material that uses it.
    SetProject(
        "mipmaps: Hat*\nassets: {Texture2D: {Hat*: {textureSettings.wrapMode: 0}}}\n"
        "resources: {'': {Material: [Paint, Blank], TextAsset: Manual, Texture2D: [Hat*, Icon, Button]}}");
    // The pictures differ in what earns them mipmaps: Glow is used by a material, the two hats
    // match the project's mipmaps pattern, Button comes from a file of sharpness 3, and Icon has
    // none of these reasons and must stay without.
    content.Write("pictures/all.svg",
                  R"(<svg xmlns="http://www.w3.org/2000/svg"><symbol id="Glow [1]" viewBox="0 0 16 4"/>
        <symbol id="Hat1" viewBox="0 0 8 8"/><symbol id="Hat2" viewBox="0 0 8 8"/>
        <symbol id="Icon" viewBox="0 0 8 8"/></svg>)");
    content.Write("pictures/buttons/sharp.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" data-sharpness="3">
        <symbol id="Button" viewBox="0 0 8 8"/></svg>)");
    content.Write("materials/all.yaml",
                  "Paint: {shader: Diffuse, _Color: '#ff000080', _MainTex: {texture: 'Glow [1]'}}\n"
                  "Blank: {shader: Diffuse}");
    // The properties of materials and of renderers in general are not known yet.
    content.Write("assets/all.yaml", R"(
Manual: {class: TextAsset, fields: {script: Hello}}
Fade: {class: AnimationClip, fields: {floatCurves: [
  {classID: 21, attribute: _Color.a}, {classID: 25, attribute: m_Enabled},
  {classID: 114, script: Turret, attribute: offset.y}]}})");
    Play("objects: {}");

    Material& paint = LoadResource<Material>("Paint");
    // Eight hex digits are red, green, blue and alpha, so the final 80 becomes an alpha of 128.
    // The colour is compared in bytes because 128 / 255 has no exact float.
    EXPECT_EQ(paint.GetColor(FastPropertyName("_Color")).ToColorRGBA32(), (ColorRGBA32{255, 0, 0, 128}));
    // The source gives the texture as a mapping with no scale in it. The scale must then be 1 and
    // not 0, which would spread a single texel over the whole surface.
    EXPECT_EQ(paint.GetProperties().GetTexEnv(FastPropertyName("_MainTex"))->GetPlacement().scale, (Vector2f{1, 1}));
    auto* glow = ObjectCast<Texture2D>(paint.GetTexture(FastPropertyName("_MainTex")));
    ASSERT_TRUE(glow);
    EXPECT_EQ(glow->GetDataWidth(), 16);
    // Models seen from afar would flicker without them; pictures of the interface are sharper without them.
    EXPECT_TRUE(glow->HasMipMap());
    // A positive bias would choose a smaller mip level than the distance calls for.
    EXPECT_LE(glow->GetSettings().m_MipBias, 0) << "or all models are blurred";
    for (const char* hat : {"Hat1", "Hat2"}) {
        EXPECT_TRUE(LoadResource<Texture2D>(hat).HasMipMap()) << hat;
        EXPECT_EQ(LoadResource<Texture2D>(hat).GetSettings().m_WrapMode, TextureWrapMode::kRepeat) << hat;
    }
    EXPECT_FALSE(LoadResource<Texture2D>("Icon").HasMipMap());
    auto& button = LoadResource<Texture2D>("Button");
    EXPECT_TRUE(button.HasMipMap()) << "a small window draws it smaller";
    // On a screen of sharpness 2 this picture has 3 / 2 texels to a pixel, which is mip level
    // log2(1.5) = 0.585. That is nearer to level 1, the half-sized picture, than to level 0. The
    // bias must pull it below 0.5, so it has to be less than about -0.085.
    EXPECT_LT(std::log2(3 / 2.0f) + button.GetSettings().m_MipBias, 0.5f) << "one of sharpness 2 blurs it";
    // The wrapMode set in the project is for names matching Hat* and must not spread to other
    // pictures.
    EXPECT_EQ(glow->GetSettings().m_WrapMode, TextureWrapMode::kClamp);
    // It looks as its shader says. What a script gives it stays in copies, and a picture in use.
    auto& blank = LoadResource<Material>("Blank");
    // Blank names no colour, so white can only come from the default of the Diffuse shader.
    EXPECT_EQ(blank.GetColor(FastPropertyName("_Color")), (ColorRGBAf{1, 1, 1, 1}));
    blank.SetTexture(FastPropertyName("_MainTex"), &LoadResource<Texture2D>("Icon"));
    blank.SetColor(FastPropertyName("_Color"), {0, 1, 0, 1});
    // The copy is made after the material was changed at run time, so it must take over the
    // current values and not those of the source file.
    auto* copy = ObjectCast<Material>(CloneObjectNamed(blank));
    EXPECT_TRUE(copy->GetTexture(FastPropertyName("_MainTex")));
    EXPECT_EQ(copy->GetColor(FastPropertyName("_Color")), (ColorRGBAf{0, 1, 0, 1}));
    // The text, not the script of that name.
    EXPECT_EQ(LoadResource<TextAsset>("Manual").GetScriptText(), "Hello");
    EXPECT_EQ(log.Text(), "");
}

// Looks into the preload list of the first level's shared assets. What the level's objects use
// must be in it, while Spare, which is declared but used by nothing, must not be.
TEST_F(AssetSources, ALevelsAssetsAreLoadedBeforeItsObjects) {
    content.Write("materials/all.yaml", "Paint: {shader: Diffuse}\nSpare: {shader: Diffuse}");
    Play("objects: {Box: {model: Cube, material: Paint}}");
    const InstanceID id =
        AccessPersistentManager().GetInstanceIDFromPathAndFileID("sharedassets0.assets", PreloadData::kPathID);
    const PreloadData* preload = PPtr<PreloadData>(id).Dereference();
    ASSERT_TRUE(preload);
    std::vector<std::string> names;
    for (const PPtr<Object> asset : preload->m_Assets) names.push_back(asset.Dereference()->GetName());
    // A superset is enough, since assets that the named ones depend on may be listed too.
    EXPECT_THAT(names, testing::IsSupersetOf({"Cube", "Paint"}));
    EXPECT_THAT(names, testing::Not(testing::Contains("Spare")));
}

// Compares the font's measures with the proportions of Liberation Sans, given in parts of the font
// size. The test needs that font file to be installed on the machine.
TEST_F(AssetSources, AFontsLettersStandAsFarApartAsItsFileSays) {
    SetProject("resources: {'': {Font: Score}}");
    content.Write(
        "fonts/all.yaml",
        "Score: {file: /usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf, size: 20, sharpness: 3}");
    Play("objects: {}");
    Font& font = LoadResource<Font>("Score");
    // Widths are in units of size 20, about 11.1 for '0' and 4.4 for 'i'. The sharpness of 3 gives
    // the letters more pixels but must not enter here, or the widths would come out three times as
    // large.
    EXPECT_NEAR(font.GetCharacterWidth('0'), 20 * 0.556f, 0.5f);
    EXPECT_NEAR(font.GetCharacterWidth('i'), 20 * 0.222f, 0.5f);
    const auto bar = std::ranges::find(font.GetData().characterRects, uint32_t{'|'}, &CharacterInfo::index);
    EXPECT_NEAR(bar->vert.x, 20 * 0.089f, 1) << "it stands in the middle of its width";
    EXPECT_NEAR(font.GetLineSpacing(), 20 * 1.149f, 0.5f);

    // As a GUIText shows them.
    Material& letters = *font.GetDefaultMaterial();
    const Texture* picture = letters.GetTexture(FastPropertyName("_MainTex"));
    ASSERT_TRUE(picture);
    // At sharpness 3 a letter of size 20 is drawn about 60 pixels high. A texture that holds a
    // whole set of them must be wider than that, whereas a small placeholder would not be.
    EXPECT_GT(picture->GetDataWidth(), 20 * 3) << "it shows no letters";
    EXPECT_EQ(letters.GetProperties().GetTexEnv(FastPropertyName("_MainTex"))->GetPlacement().scale, (Vector2f{1, 1}));
}

// Sets a render texture as a material's picture and, along the way, covers sources that are
// unusual but valid: a YAML file with nothing but a comment, a shader file that begins with a
// UTF-8 byte order mark, and a pass borrowed from another file.
TEST_F(AssetSources, AMaterialMayShowWhatACameraDraws) {
    SetProject("resources: {'': {Material: Monitor}}");
    content.Write("assets/all.yaml", "Feed: {class: RenderTexture, fields: {width: 64}}");
    content.Write("materials/all.yaml", "Monitor: {shader: Screen, _MainTex: Feed, _Wind: [0, 40, 0]}");
    content.Write("sounds/all.yaml", "# Still to come.");
    // The borrowed pass belongs to a shader whose file comes later by name, so the build cannot
    // rely on file order to resolve it. It is asked for as SHOW and declared as Show, so case must
    // not matter.
    content.Write("shaders/a.shader",
                  "\xEF\xBB\xBF"
                  R"(Shader "Screen" { Properties { _MainTex ("Feed", 2D) = "white" {}
        _Wind ("Wind", Vector) = (0, 0, 0, 0)  _Cutoff ("Cutoff", Float) = 0.5 }
        SubShader { UsePass "Picture/SHOW" } })");
    content.Write("shaders/b.shader", R"(Shader "Picture" { Properties { _MainTex ("Picture", 2D) = "white" {} }
        SubShader { Pass { Name "Show" SetTexture [_MainTex] {} } } })");
    Play("objects: {}");

    Material& monitor = LoadResource<Material>("Monitor");
    // A vector property is read through the colour interface, with y in g. The value 40 has to
    // arrive as it is, not limited to the 0 to 1 of a colour.
    EXPECT_EQ(monitor.GetColor(FastPropertyName("_Wind")).g, 40);
    // The material does not mention _Cutoff, so this is the default from the shader's Properties
    // block.
    EXPECT_EQ(*monitor.GetProperties().GetFloat(FastPropertyName("_Cutoff")), 0.5f);
    const Texture* feed = monitor.GetTexture(FastPropertyName("_MainTex"));
    ASSERT_TRUE(feed);
    EXPECT_EQ(std::pair(feed->GetClassID(), feed->GetDataWidth()), std::pair(ClassID::kRenderTexture, 64));
    EXPECT_TRUE(monitor.GetShader().IsSupported());
}

TEST_F(AssetSources, AModelSharesCornersAndBindsThemToItsBones) {
    SetProject("resources: {'': {Mesh: [Lamp, Pin, Gem, Leaf]}}");
    content.Write("palette.yaml", "red: '#ff0000'");
    content.Write("models/Lamp.yaml", R"(
bones: {Foot: {at: [0, 1, 0]}, Head: {parent: Foot, at: [0, 5, 0]}}
parts: [{bone: Head, color: red, box: 2, at: [0, 5, 0]}]
)");
    content.Write("models/Pin.yaml", "parts: [{color: red, box: 0.0004}]");
    content.Write("models/Gem.yaml", "parts: [{color: red, ball: 1, sides: 12}]");
    content.Write("assets/Leaf.yaml", "Leaf: {class: Mesh, fields: {m_Vertices: [[0, 1, 0]], m_Colors: '#20c04080'}}");
    Play("objects: {}");

    const Mesh& mesh = LoadResource<Mesh>("Lamp");
    // A box has 6 faces of 2 triangles, which makes 36 indices. Corners are shared within a face
    // but not between faces, whose normals differ, so 6 * 4 = 24 vertices remain.
    EXPECT_EQ(mesh.GetTotalIndexCount(), 36u);
    EXPECT_EQ(mesh.GetVertexCount(), 24u);
    // Corners only 0.0004 apart must still count as different. If nearby positions were merged by
    // a fixed distance, this box would collapse to fewer vertices.
    EXPECT_EQ(LoadResource<Mesh>("Pin").GetVertexCount(), 24u) << "however small";
    const MeshGeometry& gem = LoadResource<Mesh>("Gem").GetGeometry();
    const std::vector<uint32_t>& corners = gem.collisionTriangles;
    // Compares neighbouring corners within each triangle. Their normals must be practically
    // parallel, so a ball of 12 sides is faceted and not shaded as if it were smooth.
    for (size_t i = 1; i < corners.size(); ++i) {
        if (i % 3 == 0) continue;  // Another triangle begins.
        EXPECT_GT(Dot(gem.normals[corners[i - 1]], gem.normals[corners[i]]), 0.999f) << "flat faces";
    }
    EXPECT_THAT(gem.colors, testing::Each(ColorRGBA32{255, 0, 0, 255}));
    // Each() also accepts an empty list, so the sizes are compared to make sure that every vertex
    // really has a colour.
    EXPECT_EQ(gem.colors.size(), gem.normals.size());
    EXPECT_THAT(LoadResource<Mesh>("Leaf").GetGeometry().colors, testing::ElementsAre(ColorRGBA32{32, 192, 64, 128}));
    EXPECT_EQ(mesh.GetBounds().m_Center, (Vector3f{0, 5, 0}));
    const BoneInfluence& influence = mesh.GetGeometry().skin.front();
    // Bones are numbered in the order of the source, Foot 0 and Head 1, and the part follows its
    // one bone with full weight.
    EXPECT_EQ(std::pair(influence.boneIndex[0], influence.weight[0]), std::pair(1, 1.0f));
    // The bind pose undoes the bone's place at rest. Its -5 shows that 'at' counts from the
    // model's origin even for a bone with a parent; counted from Foot it would have been -6.
    EXPECT_EQ(mesh.GetBindPoses().at(1).Get(1, 3), -5);
}

TEST_F(AssetSources, AModelsClipsPlayOnItsBones) {
    content.Write("palette.yaml", "red: '#ff0000'");
    content.Write("models/Lamp.yaml", R"(
bones: {Foot: {at: [0, 1, 0]}, Head: {parent: Foot, at: [0, 5, 0]}, Beam: {parent: Head, turn: [0, 90, 0]}}
parts: [{bone: Head, color: red, box: 2, at: [0, 5, 0]}]
clips:
  Bob: {length: 1, loop: true, events: {Ring: [0.75, 0.5], Blink: 0.25},
        bones: {Head: {move: [[0, 0, 0], [0, 2, 0]], size: [2, 2, 2]}}}
  Topple: {length: 1, bones: {Foot: {turn: [[0, 0, 0], [90, 0, 0]]}}}
)");
    Play("objects: {Lamp: {model: Lamp, Animation: {animation: Lamp/Bob}}}");
    Animation& animation = *GameObject::Find("Lamp")->FindComponent<Animation>();
    const Transform& head = *GameObject::Find("Lamp/Foot/Head");
    std::vector<std::pair<float, std::string>> calls;
    for (const AnimationEvent& event : animation.FindStateByName("Bob")->GetClip()->m_Events)
        calls.emplace_back(event.time, event.functionName);
    // The source lists Ring at 0.75 before 0.5, and Blink last. The clip must hold its events
    // sorted by time, with one event for each time given.
    EXPECT_THAT(calls,
                testing::ElementsAre(std::pair(0.25f, "Blink"), std::pair(0.5f, "Ring"), std::pair(0.75f, "Ring")));
    // Read before the animation moves on. A quarter turn about y takes the forward axis z to x.
    const Vector3f beam = GameObject::Find("Lamp/Foot/Head/Beam")->TransformDirection({0, 0, 1});
    EXPECT_LT(Magnitude(beam - Vector3f{1, 0, 0}), 1e-4) << "a bone may be turned at rest";

    // At 2.5 seconds the clip of length 1 is halfway through its third round. In a loop the last
    // key is followed by the first again, so the two keys of Head lie at 0 and 0.5, and the bone
    // is at its highest: 5 + 2 = 7.
    animation.UpdateAnimation(2.5);
    EXPECT_LT(Magnitude(head.GetPosition() - Vector3f{0, 7, 0}), 1e-4) << "the default clip loops";
    animation.Play("Topple");
    animation.UpdateAnimation(5);
    // Topple turns Foot at (0, 1, 0) by 90 degrees about x. Head stands 4 above it and swings to 4
    // in front, at (0, 1, 4). The scale of 2 and the rise of 2 from Bob have to be gone, although
    // Topple has no curves for Head.
    EXPECT_LT(Magnitude(head.GetPosition() - Vector3f{0, 1, 4}), 1e-4) << "nothing of the last clip remains";
    EXPECT_EQ(head.GetLocalScale(), Vector3f::kOne);
    // Topple does not loop, and 2.5 seconds have passed for its length of 1.
    EXPECT_FALSE(animation.IsPlaying());
}

// Checks the speed between the keys as well as the poses at them, for a model's own clip and for
// one given as raw curves with slopes.
TEST_F(AssetSources, AWheelTurnsEvenly) {
    content.Write("palette.yaml", "red: '#ff0000'");
    content.Write("models/Wheel.yaml", R"(
bones: {Hub: {at: [0, 0, 0]}}
parts: [{bone: Hub, color: red, box: 2}]
clips: {Spin: {length: 1, loop: true, bones: {Hub: {turn: [[0, 0, 0], [0, 90, 0], [0, 180, 0], [0, 270, 0]]}}}}
)");
    // A slope is in degrees a second, as the angles are in degrees.
    content.Write("assets/all.yaml", R"(
Mill: {class: AnimationClip, fields: {m_WrapMode: 2, m_RotationCurves: {curve: {m_Curve: [
  {time: 0, value: [20, 0, 0], outSlope: [0, 0, 360]},
  {time: 0.25, value: [20, 0, 90], inSlope: [0, 0, 360], outSlope: [0, 0, 360]},
  {time: 0.5, value: [20, 0, 180], inSlope: [0, 0, 360], outSlope: [0, 0, 360]},
  {time: 0.75, value: [20, 0, 270], inSlope: [0, 0, 360], outSlope: [0, 0, 360]},
  {time: 1, value: [20, 0, 360], inSlope: [0, 0, 360]}]}}}}
)");
    Play(
        "objects: {Wheel: {model: Wheel, Animation: {animation: Wheel/Spin}},"
        " Mill: {Animation: {animation: Mill, animations: Mill}}}");
    for (const auto& [name, turning] : {std::pair{"Wheel", "Wheel/Hub"}, {"Mill", "Mill"}}) {
        Animation& animation = *GameObject::Find(name)->FindComponent<Animation>();
        const Transform& hub = *GameObject::Find(turning);
        // Puts the hub into its pose at time 0, so that the first measured step starts from the
        // clip and not from the pose at rest.
        animation.UpdateAnimation(0);
        // Forty steps of 1 / 20 second make two rounds, so the seam from the last key back to the
        // first is crossed too. At 360 degrees a second each step is 18 degrees.
        for (int i = 1; i <= 40; ++i) {
            const Quaternionf before = hub.GetRotation();
            animation.UpdateAnimation(i / 20.0);
            // The dot product of two unit quaternions is the cosine of half the angle between
            // them. A quaternion and its negative are the same rotation, so the sign is dropped
            // before acos.
            const float halfAngle = std::acos(std::abs(Dot(before, hub.GetRotation())));
            EXPECT_NEAR(Rad2Deg(2 * halfAngle), 18, 0.1) << name << i;
        }
    }
}

// Bounds kept from the pose at rest would lose a model that its clip carries away, and the model
// would vanish while still in view. Each case names a point inside the moved box, which at rest
// spans x from 19 to 21.
TEST_F(AssetSources, AModelIsSeenWhereverItsClipTakesIt) {
    ManualClock clock;
    content.Write("palette.yaml", "red: '#ff0000'");
    // The points belong to 0.5 seconds, the far end of a looping move with two keys. The small
    // move of 1.5 brings the box to 20.5 to 22.5, so 22.4 is just inside. The turn of 30 degrees
    // takes the seat to (20 * cos 30, 20 * sin 30) = (17.3, 10), and the size of 3 takes it to 60.
    const std::pair<std::string, Vector3f> cases[] = {{"move: [30, 0, 0]", {50, 0, 0}},
                                                      {"move: [[0, 0, 0], [1.5, 0, 0]]", {22.4f, 0, 0}},
                                                      {"turn: [[0, 0, 0], [0, 0, 30]]", {17, 10, 0}},
                                                      {"size: [3, 3, 3]", {60, 0, 0}}};
    std::string level = "objects:";
    for (int i = 0; i < std::ssize(cases); ++i) {
        const std::string name = "Swing" + std::to_string(i);
        content.Write("models/" + name + ".yaml", R"(
bones: {Arm: {at: [0, 0, 0]}, Seat: {parent: Arm, at: [20, 0, 0]}}
parts: [{bone: Seat, color: red, box: 2, at: [20, 0, 0]}]
clips: {Fly: {length: 1, loop: true, bones: {Arm: {)" +
                                                      cases[i].first + "}}}}");
        level += "\n  " + name + ": {model: " + name + ", Animation: {animation: " + name + "/Fly}}";
    }
    Play(level);
    PlayerLoop();
    for (int quarter = 0; quarter < 2; ++quarter) {
        clock.Advance(0.25);
        PlayerLoop();
    }
    for (int i = 0; i < std::ssize(cases); ++i) {
        auto& skin = *GameObject::Find("Swing" + std::to_string(i) + "/Skin")->FindComponent<SkinnedMeshRenderer>();
        // The distance is 0 for any point inside the box. The bounds may be larger than the model,
        // so they are not compared exactly.
        EXPECT_EQ(SqrDistancePointAABB(cases[i].second, skin.GetWorldAABB()), 0) << cases[i].first;
    }
}

// Both boxes lie at the origin at rest, and only the one bound to Leaf rises by 10 during the
// clip.
TEST_F(AssetSources, APartWithoutABoneStaysWhereItIs) {
    ManualClock clock;
    content.Write("palette.yaml", "red: '#ff0000'");
    content.Write("models/Gate.yaml", R"(
bones: {Leaf: {at: [0, 3, 0]}}
parts: [{color: red, box: 2}, {bone: Leaf, color: red, box: 2}]
clips: {Open: {length: 1, bones: {Leaf: {move: [0, 10, 0]}}}}
)");
    Play(R"(
objects:
  Gate:
    model: Gate
    Animation: {animation: Gate/Open}
    edit: {Skin: {SkinnedMeshRenderer: {updateWhenOffscreen: true}}}
)");
    for (int i = 0; i < 2; ++i) {
        clock.Advance(0.25);
        PlayerLoop();
    }
    // With updateWhenOffscreen set the bounds fit the current pose, so both ends can be compared.
    // The box without a bone keeps the lower end at -1, and the moved one reaches 10 + 1 = 11. If
    // both had followed the bone, the lower end would be 9.
    const AABB seen = GameObject::Find("Gate/Skin")->FindComponent<SkinnedMeshRenderer>()->GetWorldAABB();
    EXPECT_NEAR(seen.m_Center.y - seen.m_Extent.y, -1, 1e-4f);
    EXPECT_NEAR(seen.m_Center.y + seen.m_Extent.y, 11, 1e-4f);
}

// The renderer of a model with bones sits on a child named Skin, which has to take over its
// object's layer. That must work whether the layer is written before or after the model, and an
// explicit edit of Skin must win.
TEST_F(AssetSources, AModelWithBonesIsSeenOnItsObjectsLayer) {
    content.Write("palette.yaml", "red: '#ff0000'");
    content.Write("models/Bird.yaml", "{bones: {Body: {at: [0, 0, 0]}}, parts: [{bone: Body, color: red, box: 2}]}");
    SetProject("layers: {8: Sky, 9: Map}");
    Play(R"(
objects:
  First: {layer: Sky, model: Bird}
  Last: {model: Bird, layer: Sky}
  Other: {model: Bird, layer: Sky, edit: {Skin: {layer: Map}}}
)");
    EXPECT_EQ(GameObject::Find("First/Skin")->GetGameObject()->GetLayer(), 8);
    EXPECT_EQ(GameObject::Find("Last/Skin")->GetGameObject()->GetLayer(), 8);
    EXPECT_EQ(GameObject::Find("Other/Skin")->GetGameObject()->GetLayer(), 9);
}

// A trail is a renderer too, so 'material' has two candidates on such an object. It goes to the
// model's renderer, on the Skin child or on the object itself, wherever the trail stands in the
// source, and to the trail only if there is no model.
TEST_F(AssetSources, AMaterialIsForTheModelAlsoBesideATrail) {
    content.Write("palette.yaml", "red: '#ff0000'");
    content.Write("models/Bird.yaml", "{bones: {Body: {at: [0, 0, 0]}}, parts: [{bone: Body, color: red, box: 2}]}");
    content.Write("materials/all.yaml", "Paint: {shader: Diffuse}");
    Play(R"(
objects:
  Bones: {model: Bird, TrailRenderer: , material: Paint}
  Solid: {TrailRenderer: , model: Cube, material: Paint}
  Alone: {TrailRenderer: , material: Paint}
)");
    // The cast is unchecked, so the class passed in must be a renderer that exists at that path.
    // Exactly one material is expected, and it must refer to an object.
    const auto isPainted = [](const char* path, ClassID id) {
        const auto* renderer =
            static_cast<const Renderer*>(GameObject::Find(path)->GetGameObject()->FindComponentOfClass(id));
        return renderer->GetMaterialCount() == 1 && renderer->GetMaterial(0).Dereference();
    };
    EXPECT_TRUE(isPainted("Bones/Skin", ClassID::kSkinnedMeshRenderer));
    EXPECT_TRUE(isPainted("Solid", ClassID::kMeshRenderer));
    EXPECT_TRUE(isPainted("Alone", ClassID::kTrailRenderer));
}

TEST_F(AssetSources, ARecipeIsHeardFromItsLevel) {
    ManualClock clock;
    content.Write("sounds/all.yaml", R"(
Hum: {length: 1, peak: 0.5, voices: [{wave: sine, pitch: 300, pan: -1}]}
Hush: {length: 1, peak: 0.1, voices: [{wave: noise}]}
)");
    Play("objects: {Speaker: {at: [0, 0, 900], AudioSource: {audioClip: Hum, pitch: 2}}}");
    Recording heard;
    // Recording has to start before the clock moves, or the samples of this step would be missed.
    heard.Start(GetAudioManager().GetSystem());
    clock.Advance(0.4);
    PlayerLoop();
    // The source's pitch of 2 doubles the recipe's 300 Hz. It also shortens the one-second sound
    // to half a second, which still covers the 0.4 seconds recorded.
    EXPECT_NEAR(GetFrequency(heard.left), 600, 1);
    // A sine's RMS is its peak divided by the square root of 2, here 0.354. The voice is panned
    // fully left and the speaker stands 900 units away, yet the left channel must carry the whole
    // peak of 0.5.
    EXPECT_NEAR(GetRms(heard.left), 0.5f / std::sqrt(2.0f), 0.01f);
}

TEST_F(AssetSources, ARecordingIsHeardFromItsLevel) {
    ManualClock clock;
    // The WAV is only the input for the encoder, so the test needs lame on the machine. Dropping
    // the first 99 bytes of its output leaves a file without a proper beginning, and the decoder
    // has to find the next frame by itself.
    content.Write("hum.wav", MakeWav(MakeSine(300, kTestSampleRate)));
    // Recorded from the radio, it begins in the middle of a frame.
    ASSERT_EQ(std::system(("cd '" + content.Path() + "' && lame --quiet hum.wav - | tail -c +100 >hum.mp3").c_str()),
              0);
    content.Write("sounds/all.yaml", "Hum: {file: hum.mp3}");
    Play("objects: {Speaker: {at: [0, 0, 900], AudioSource: {audioClip: Hum}}}");
    Recording heard;
    heard.Start(GetAudioManager().GetSystem());
    clock.Advance(0.4);
    PlayerLoop();
    EXPECT_NEAR(GetFrequency(heard.left), 300, 1);
    EXPECT_NEAR(GetRms(heard.left), 0.5f / std::sqrt(2.0f), 0.05f);  // A tenth is the encoder's silence.
}

TEST_F(AssetSources, FaultsNameTheirFileAndLine) {
    // Each case is a file to write, its text, and a part of the message the build must give. Most
    // texts put the fault behind a line break, so that the expected ':2:' proves the line was
    // counted. Limits are passed by a small step where possible, as with nine SetTexture commands
    // where eight are allowed.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"shaders/a.shader", "Shader \"A\" {\nSubShader { Pas {} } }",
         "a.shader:2: Parse error: syntax error at 'Pas'"},
        {"shaders/a.shader", "Shader \"A\" {\nSubShader { UsePass \"Diffuse/GONE\" } }",
         "a.shader:2: there is no pass"},
        {"shaders/a.shader", "Shader \"A\" { SubShader { Pass {} }\nFallback \"Difuse\" }",
         "there is no shader 'Difuse'"},
        {"shaders/a.shader", "Shader \"A\" {\nSubShader { Tags { Queue = Transparant } Pass {} } }",
         "a.shader:2: there is no Queue 'Transparant'"},
        {"shaders/a.shader", "Shader \"A\" { SubShader {\nPass { Tags { LightMode = Vertx } } } }",
         "a.shader:2: there is no LightMode 'Vertx'"},
        {"shaders/a.shader", "Shader \"A\" { Properties { _T (\"\", 2D) = \"whit\" {} } SubShader { Pass {} } }",
         "there is no built-in texture 'whit' for _T"},
        {"shaders/a.shader",
         "Shader \"A\" { Properties { _Color (\"\", Color) = (1, 1, 1) } SubShader {\nPass { Color [_Colour] } } }",
         "a.shader:2: the pass uses [_Colour], which is not"},
        {"shaders/a.shader",
         "Shader \"A\" { Properties { _Color (\"\", Color) = (1, 1, 1) } SubShader {\nPass { SetTexture [_Color] {} } "
         "} }",
         "a.shader:2: the pass uses [_Color] where"},
        {"shaders/a.shader", "Shader \"A\" { SubShader { Pass { Name \"X\" } }\nSubShader { UsePass \"A/X\" } }",
         "a.shader:2: a shader cannot use its own passes"},
        {"shaders/a.shader", "Shader \"A\" {}", "a.shader: there is no SubShader"},
        {"shaders/a.shader", "Shader \"A\" { SubShader {\nPass { SetTexture [_T] { combine primary * constant } } } }",
         "a.shader:2: a SetTexture command that combines a constant needs"},
        {"shaders/a.shader",
         "Shader \"A\" { SubShader {\nPass { SetTexture [white] {} SetTexture [white] {} SetTexture [white] {} "
         "SetTexture [white] {} SetTexture [white] {} SetTexture [white] {} SetTexture [white] {} "
         "SetTexture [white] {} SetTexture [white] {} } } }",
         "a.shader:2: a pass has at most 8 SetTexture commands"},
        {"shaders/a.shader",
         "Shader \"A\" {\nSubShader { Pass { SetTexture [white] { combine texture * primary + previous } } } }",
         "a.shader:2: no device can multiply and add"},
        {"materials/a.yaml", "\nPaint: {shader: Diffuse, _Colour: [1, 1, 1]}", "a.yaml:2: the shader has no property"},
        {"materials/a.yaml", "\nPaint: {shader: Diffuse, _Color: 1}", "a.yaml:2: expected a colour"},
        {"materials/a.yaml", "\nArial: {shader: Diffuse}", "a.yaml:2: there is a Material named 'Arial' already"},
        {"fonts/a.yaml", "\nBig: {file: fonts/a.yaml, size: 9, bold: true}", "a.yaml:2: unknown key 'bold'"},
        {"fonts/a.yaml", "\nBig: {file: fonts/a.yaml, size: 9}", "/fonts/a.yaml' cannot be loaded as a font"},
        {"fonts/a.yaml",
         "\nBig: {file: /usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf, size: 20, sharpness: 30}",
         "a.yaml:2: "},
        {"pictures/a.svg", "<g><symbol id=\"A\" viewBox=\"0 0 1 1\"/></g>", "a.svg: no <svg>"},
        {"pictures/a.svg", "<svg><symbol id=\"A\" viewBox=\"0 0 1 1\">\n<use href=\"#gone\"/></symbol></svg>",
         "a.svg:2: nothing has the id 'gone'"},
        {"pictures/a.svg", "<svg><symbol id=\"A\" viewBox=\"0 0 1 1\">\n<image href=\"b.jpg\"/></symbol></svg>",
         "a.svg:2: 'b.jpg' is no picture in or below"},
        {"pictures/a.svg", "<svg><symbol id=\"A\" viewBox=\"0 0 1 1\">\n<image href=\"b.svg\"/></symbol></svg>",
         "a.svg:2: 'b.svg' is no picture in or below"},
        {"pictures/a.svg",
         "<svg><symbol id=\"A\" viewBox=\"0 0 1 1\">\n<image width=\"9\" href=\"cat\"/></symbol></svg>",
         "a.svg:2: 'cat' is no picture in or below"},
        {"pictures/a.svg", "<svg><symbol id=\"A\" viewBox=\"0 0 1 1\">\n<image href=\"a.svg\"/></symbol></svg>",
         "a.svg:2: 'a.svg' leads back to this file"},
        {"pictures/a.svg", "<svg>\n<symbol id=\"A\" viewBox=\"0 0 9 99999\"/></svg>",
         "a.svg:2: the sides of 'A' must be from 1 to 10000"},
        {"pictures/a.svg", "<svg>\n<symbol id=\"A\" viewBox=\"0 0 64\"/></svg>",
         "a.svg:2: the viewBox of 'A' needs four numbers"},
        {"pictures/a.svg", "<svg>\n<symbol id=\"A\" viewBox=\"0 0 64px 64px\"/></svg>", "a.svg:2: the viewBox of 'A'"},
        {"models/a.yaml", "parts: [{color: red, box: 1, scatter: [2800, 9, 9]}]",
         "a.yaml: too many vertices for one mesh"},
        {"assets/a.yaml", "\nNote: {class: TextAsset, field: {script: Hello}}", "a.yaml:2: unknown key 'field'"},
        {"assets/a.yaml", "\nNote: {class: Texture, fields: {}}", "a.yaml:2: there is no MonoScript named"},
        {"assets/a.yaml", "\nNote: {class: TextAsset, fields: {script: \"Z\xFCrich\"}}",
         "a.yaml:2: the text is not UTF-8"},
        {"assets/a.yaml",
         "\nDusk: {class: AnimationClip, fields: {floatCurves: [{classID: 108, attribute: intensity}]}}",
         "a.yaml:2: a Light has no float or boolean 'intensity' for a curve; its fields are m_"},
        {"assets/a.yaml", "\nDusk: {class: AnimationClip, fields: {floatCurves: [{classID: 108, attribute: m_Color}]}}",
         "a.yaml:2: a Light has no float or boolean 'm_Color'"},
        {"assets/a.yaml", "\nDusk: {class: AnimationClip, fields: {floatCurves: [{attribute: m_Intensity}]}}",
         "a.yaml:2: the curve for 'm_Intensity' needs the classID"},
        {"assets/a.yaml", "\nDusk: {class: AnimationClip, fields: {floatCurves: [{classID: 114, attribute: range}]}}",
         "a.yaml:2: the curve for 'range' needs the name of its script"},
        {"assets/a.yaml",
         "\nDusk: {class: AnimationClip, fields: {floatCurves: [{classID: 114, script: Turret, attribute: slot}]}}",
         "a.yaml:2: a Turret has no float or boolean 'slot'"},
        {"sounds/a.yaml", "\nPop: {length: 1, peak: 1, volume: 2}", "a.yaml:2: unknown key 'volume'"},
        {"sounds/a.yaml", "\nPop: {length: 1000000000, voices: []}", "a.yaml:2: 'length' makes 1e+09 seconds"},
        {"sounds/a.yaml", "\nPop: {length: 1, voices: [{wave: sine, resonance: 0}]}", "a.yaml:2: attack, release and"},
        {"sounds/a.yaml", "\nPop: {file: sounds/a.wav, loop: true}", "a.yaml:2: unknown key 'loop'"},
        {"sounds/a.yaml", "\nPop: {file: sounds/gone.wav}", "a.yaml:2: cannot read 'sounds/gone.wav'"},
        {"sounds/a.yaml", "\nPop: {file: sounds/a.yaml}", "a.yaml:2: 'sounds/a.yaml' is no WAV"},
        {"sounds/a.yaml", "\nPop: {file: recordings/broken-off.wav}",
         "a.yaml:2: 'recordings/broken-off.wav' is no WAV"},
        {"project.yaml", "levels: [levels/Main.yaml,\nMAIN.yaml]",
         "project.yaml:2: there is a level named 'MAIN' already"},
        {"project.yaml", "levels: []\nmipmaps: Gone", "project.yaml:2: there is no Texture2D named 'Gone'"},
        {"project.yaml", "levels: []\nassets: {Texture2D: {Gone: {}}}",
         "project.yaml:2: there is no Texture2D named 'Gone'"},
        {"project.yaml", "levels: []\ncontacts: {Air: Water}", "project.yaml:2: the layer 'Air' is not declared"},
        {"project.yaml", "levels: [levels/Main.yaml]\nresources: {Art: {Mesh: Gone}}",
         "project.yaml:2: there is no Mesh named 'Gone'"},
    };
    // A WAV without any samples, for the case that expects it to be refused.
    content.Write("recordings/broken-off.wav", MakeWav({}));
    // Declares the colour used by the model case, which would otherwise fail over 'red' before
    // reaching its own fault.
    content.Write("palette.yaml", "red: '#ff0000'");
    for (const auto& [file, text, message] : cases) {
        // The project is reset before the case's file is written, because some cases replace
        // project.yaml itself and would be overwritten in the other order.
        SetProject("");
        content.Write("levels/Main.yaml", "");
        const std::string path = content.Write(file, text);
        EXPECT_THAT([&] { Build(bundle); }, testing::ThrowsMessage<SourceError>(testing::HasSubstr(message)));
        // Removes the faulty file so that the next build can stumble only over its own case.
        std::remove(path.c_str());
    }
}

}  // namespace
}  // namespace vexil
