using System;
using VexilEngine;

/// <summary>Changes a mesh and a material, and reads a text, for AssetBindingsTest.cpp.</summary>
public class AssetEditor : MonoBehaviour
{
    public Material material;
    public Texture texture;
    public TextAsset note;

    private void BuildMesh()
    {
        Mesh mesh = GetComponent<MeshFilter>().mesh;
        Check.Throws<NullReferenceException>(() => mesh.vertices = null);
        mesh.vertices = new[] { Vector3.zero, Vector3.up, Vector3.right };
        mesh.RecalculateBounds();
        mesh.vertices = new[] { Vector3.zero, Vector3.up, Vector3.right * 4 };
        mesh.colors = new[] { Color.red, Color.white, Color.black };
        mesh.uv = null;
        mesh.uv = new[] { new Vector2(0.25f, 1), Vector2.zero, Vector2.zero };
        mesh.subMeshCount = 3;
        mesh.triangles = new[] { 2, 1, 0 };
    }

    private string ReadNote() => note.text;

    private string PaintMaterial()
    {
        Check.Throws<NullReferenceException>(() => material.GetColor(null));
        material.color = Color.red;
        material.SetTexture("_MainTex", texture);
        return $"{material.color} {texture.width}x{texture.height}";
    }
}
