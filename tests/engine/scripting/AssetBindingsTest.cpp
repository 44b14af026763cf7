/*
 * Runs script methods on assets made in C++ and checks what crosses over in each direction. A test
 * puts the wrapper of a native asset into a field of the script instance, calls a method by name,
 * and then looks at the returned text or at the native object. The engine is declared before the
 * script component, because the script is added through it.
 */
#include <gmock/gmock.h>

#include "engine/graphics/GraphicsClasses.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/texture/Texture2D.h"
#include "engine/mesh/Mesh.h"
#include "engine/mesh/MeshClasses.h"
#include "engine/mesh/MeshFilter.h"
#include "engine/object/TextAsset.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "tests/support/ScriptTestEngine.h"

namespace vexil {
namespace {

class AssetBindings : public testing::Test {
protected:
    // The field must be filled before the script method that reads it is called.
    void Give(const char* field, Object& asset) {
        StoreReference(FieldNamed<MonoObject*>(editor.GetInstance(), field), GetOrCreateScriptWrapper(&asset));
    }

    ScriptTestEngine engine{[] {
        UseGraphicsClasses();
        UseMeshClasses();
    }};
    MonoBehaviour& editor = engine.AddScript("AssetEditor");
};

TEST_F(AssetBindings, ArraysFromScriptsBecomeTheMesh) {
    // The filter is added first, so that it is there when the script builds the mesh.
    MeshFilter& filter = *AddComponent<MeshFilter>(*editor.GetGameObject());
    CallScript(editor, "BuildMesh");

    const Mesh& mesh = filter.GetInstantiatedMesh();
    std::vector<uint32_t> triangles;
    mesh.GetAllTriangles(triangles);
    EXPECT_THAT(triangles, testing::ElementsAre(2, 1, 0));
    EXPECT_EQ(mesh.GetSubMeshCount(), 1u);
    EXPECT_EQ(mesh.GetBounds().m_Center, (Vector3f{2, 0.5f, 0}));
    EXPECT_EQ(mesh.GetGeometry().colors.front(), (ColorRGBA32{255, 0, 0, 255}));
    EXPECT_EQ(mesh.GetGeometry().uv.front(), (Vector2f{0.25f, 1}));
    EXPECT_EQ(engine.log.Text(), "");
}

TEST_F(AssetBindings, MaterialPropertiesAreReachedByName) {
    Shader& shader = CreateObject<Shader>();
    shader.SetScriptText(R"(Shader "Test" { Properties { _MainTex ("", 2D) = "" {} } SubShader { Pass {} } })");
    Material& material = Material::CreateMaterial(shader);
    Texture2D& texture = CreateObject<Texture2D>();
    // Width and height differ, so that swapping them would show in the "8x2" below.
    texture.InitTexture(8, 2, TextureFormat::kRGBA32);
    Give("material", material);
    Give("texture", texture);

    EXPECT_EQ(CallScript(editor, "PaintMaterial"), "RGBA(1.000, 0.000, 0.000, 1.000) 8x2") << engine.log.Text();
    // The native material must hold this very texture, not a copy of it.
    EXPECT_EQ(material.GetTexture(FastPropertyName("_MainTex")), &texture);
}

TEST_F(AssetBindings, ATextEndsAtItsFirstZeroByte) {
    TextAsset& note = CreateObject<TextAsset>();
    // The length is given because a view made from the literal alone would end at the zero byte.
    // All 9 bytes are stored, and the script sees the first 4.
    note.SetScriptText(std::string_view("text\0more", 9), true);
    Give("note", note);
    EXPECT_EQ(CallScript(editor, "ReadNote"), "text");
}

}  // namespace
}  // namespace vexil
