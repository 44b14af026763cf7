using System;
using VexilEngine;

/// The mesh: slot s owns the entries from 4s of each channel. Those of a free or hidden sprite are zero.
public partial class TPSpriteManager
{
    /// What the engine's mesh has yet to be told.
    [Flags]
    enum Changes
    {
        None = 0,
        Vertices = 1,
        UVs = 2,
        Colors = 4,
        /// Takes a rebuild of the whole mesh.
        Triangles = 8,
        Materials = 16,
    }

    Vector3[] vertices = new Vector3[0];
    Vector2[] uvs = new Vector2[0];
    Color[] colors = new Color[0];
    Changes changes;
    MeshRenderer meshRenderer;
    Mesh mesh;

    static int FirstVertex(TPSpriteData record) => record.slotIndex * TPSpriteData.CornerCount;

    void CreateRenderer()
    {
        if (meshRenderer != null)
            DestroyImmediate(meshRenderer);
        meshRenderer = gameObject.AddComponent<MeshRenderer>();
        meshRenderer.receiveShadows = false;
        meshRenderer.castShadows = false;
    }

    void CreateMeshFilter() => mesh = gameObject.AddComponent<MeshFilter>().mesh;

    void ShowSprite(TPSpriteData record)
    {
        WriteVertices(record);
        WriteUVs(record);
        WriteColors(record);
    }

    void ClearSprite(TPSpriteData record)
    {
        Array.Clear(vertices, FirstVertex(record), TPSpriteData.CornerCount);
        Array.Clear(uvs, FirstVertex(record), TPSpriteData.CornerCount);
        Array.Clear(colors, FirstVertex(record), TPSpriteData.CornerCount);
        changes |= Changes.Vertices | Changes.UVs | Changes.Colors;
    }

    void WriteVertices(TPSpriteData record)
    {
        record.ForceUpdate();
        for (int corner = 0; corner < TPSpriteData.CornerCount; corner++)
            vertices[FirstVertex(record) + corner] = record.GetWorldCorner(corner);
        changes |= Changes.Vertices;
    }

    void WriteUVs(TPSpriteData record)
    {
        TPSpriteCell cell = record.cell;
        bool mirrorsU = (record.flip & TPSpriteFlip.Horizontal) != 0;
        bool mirrorsV = (record.flip & TPSpriteFlip.Vertical) != 0;
        for (int corner = 0; corner < TPSpriteData.CornerCount; corner++)
        {
            float u = TPSpriteData.IsRightCorner(corner) != mirrorsU ? cell.uMax : cell.uMin;
            float v = TPSpriteData.IsUpperCorner(corner) != mirrorsV ? cell.vMax : cell.vMin;
            uvs[FirstVertex(record) + corner] = new Vector2(u, v);
        }
        record.uvDirty = false;
        changes |= Changes.UVs;
    }

    void WriteColors(TPSpriteData record)
    {
        for (int corner = 0; corner < TPSpriteData.CornerCount; corner++)
            colors[FirstVertex(record) + corner] = record.color;
        record.colorDirty = false;
        changes |= Changes.Colors;
    }

    bool HasChanged(Changes what) => (changes & what) != 0;

    void Upload()
    {
        if (HasChanged(Changes.Materials))
            CreateRenderer();
        if (HasChanged(Changes.Triangles))
            RebuildMesh();
        else
            UploadChannels();
        changes = Changes.None;
    }

    void UploadChannels()
    {
        if (HasChanged(Changes.Vertices))
            mesh.vertices = vertices;
        if (HasChanged(Changes.Colors))
            mesh.colors = colors;
        if (HasChanged(Changes.UVs))
            mesh.uv = uvs;
    }

    void RebuildMesh()
    {
        mesh.Clear();
        if (usedLayers.Count == 0)
            return;
        mesh.vertices = vertices;
        mesh.colors = colors;
        mesh.uv = uvs;
        mesh.subMeshCount = usedLayers.Count;
        meshRenderer.materials = usedLayers.ConvertAll(layer => materials[layer.index]).ToArray();
        for (int i = 0; i < usedLayers.Count; i++)
            mesh.SetTriangles(usedLayers[i].triangles, i);
    }
}
