using System;
using System.Collections.Generic;
using VexilEngine;

/// Draws all sprites as quads of one mesh, with one sub-mesh for each material in use. A subclass defines the atlas.
///
/// The vertices are in world space, so the manager's game object stays at the origin. The newest manager to start
/// destroys the one before it. Operations on a null record, or on one that holds no slot here, do nothing.
public partial class TPSpriteManager : MonoBehaviour
{
    /// One for each layer.
    public Material[] materials;
    /// Keeps the mesh's arrays at their largest, and emptied layers until `Compact`.
    public bool growOnly;

    readonly TPBitSet slots = new TPBitSet();
    /// By slot; null for a free one.
    TPSpriteData[] records = new TPSpriteData[0];
    /// By material.
    TPSpriteLayer[] layers = new TPSpriteLayer[0];
    /// By sub-mesh.
    readonly List<TPSpriteLayer> usedLayers = new List<TPSpriteLayer>();

    /// The number of the update pass that runs now or next. No fresh record bears it.
    internal int updateCounter { get; private set; } = 1;

    // Each creator gives a record, which stays unallocated if there is no such cell. A sprite made under a transform
    // starts at that transform.

    public TPSpriteData Create(int cellIndex, Transform parent = null)
    {
        TPSpriteData record = null;
        CreateFromCellIndex(ref record, cellIndex, TPSpriteData.DefaultColor, parent);
        return record;
    }

    public TPSpriteData CreateFromSet(int setIndex, Transform parent = null)
    {
        return CreateFromSet(GetAnimationSet(setIndex), parent);
    }

    public TPSpriteData CreateFromSet(string setName, Transform parent = null)
    {
        return CreateFromSet(GetAnimationSet(setName), parent);
    }

    /// Shows the first frame of the set's default animation, without playing it.
    public void CreateFromSet(ref TPSpriteData record, TPSpriteAnimationSet set, Color color, Transform parent)
    {
        CreateSprite(ref record, set?.defaultAnimation?.GetFrame(0), color, parent);
        if (set?.defaultAnimation != null)
            record.SetAnimationSet(set);
    }

    public void CreateFromCellIndex(ref TPSpriteData record, int cellIndex, Color color, Transform parent)
    {
        CreateSprite(ref record, GetCell(cellIndex), color, parent);
    }

    /// Makes the record first if it is null, and leaves one alone that is a sprite already.
    public void CreateSprite(ref TPSpriteData record, TPSpriteCell cell, Color color, Transform parent)
    {
        record = record ?? new TPSpriteData(this);
        if (record.allocated)
            return;
        record.manager = this;
        if (cell == null || cell.layer < 0 || cell.layer >= layers.Length)
            return;
        Allocate(record, layers[cell.layer]);
        InitSprite(record, cell, color, parent);
    }

    public void Free(TPSpriteData record)
    {
        if (!Holds(record))
            return;
        ClearSprite(record);
        TPSpriteLayer layer = layers[record.layerIndex];
        layer.FreeSlot(record.layerSlot);
        if (!growOnly && layer.UsedCount() == 0)
            ReleaseLayer(layer);

        slots.Free(record.slotIndex);
        records[record.slotIndex] = null;
        record.Reset();
    }

    /// The sprite stays in its layer, so the cell should be of the same material.
    public void SetCell(TPSpriteData record, TPSpriteCell cell)
    {
        if (!Holds(record) || cell == null)
            return;
        record.cell = cell;
        record.FitQuad();
        WriteUVs(record);
    }

    public void SetFlip(TPSpriteData record, TPSpriteFlip bits) => record?.SetFlip(bits);
    public void ToggleFlip(TPSpriteData record, TPSpriteFlip bits) => record?.ToggleFlip(bits);

    public void SetSpriteVisible(TPSpriteData record, bool visible)
    {
        if (!Holds(record) || visible == record.shown)
            return;
        record.shown = visible;
        if (visible)
            ShowSprite(record);
        else
            ClearSprite(record);
    }

    /// Cuts the arrays back to the highest slots in use, and drops the empty layers.
    public void Compact()
    {
        slots.Trim();
        ResizeArrays();
        foreach (TPSpriteLayer layer in layers)
        {
            if (layer.UsedCount() == 0)
                ReleaseLayer(layer);
            layer.Trim();
        }
        changes |= Changes.Triangles;
    }

    protected virtual void Start() => Initialize();

    protected virtual void LateUpdate() => UpdateMesh();

    /// Once per frame, after the scripts have moved their sprites.
    protected virtual void UpdateMesh()
    {
        UpdateAll();
        Upload();
    }

    void Initialize()
    {
        if (TPSpriteGlobals.manager != null)
            Destroy(TPSpriteGlobals.manager.gameObject);

        layers = new TPSpriteLayer[materials?.Length ?? 0];
        for (int i = 0; i < layers.Length; i++)
            layers[i] = new TPSpriteLayer(i);
        CreateRenderer();
        CreateMeshFilter();
        DefineCells();
        DefineAnimations();
        TPSpriteGlobals.manager = this;
    }

    bool Holds(TPSpriteData record) => record != null && record.allocated && ReferenceEquals(record.manager, this);

    TPSpriteData CreateFromSet(TPSpriteAnimationSet set, Transform parent)
    {
        TPSpriteData record = null;
        CreateFromSet(ref record, set, TPSpriteData.DefaultColor, parent);
        return record;
    }

    void Allocate(TPSpriteData record, TPSpriteLayer layer)
    {
        int slot = slots.Allocate();
        ResizeArrays();
        records[slot] = record;
        record.SetIndices(slot, layer.index, layer.Allocate(slot * TPSpriteData.CornerCount));
        changes |= Changes.Triangles;

        if (usedLayers.Contains(layer))
            return;
        usedLayers.Add(layer);
        changes |= Changes.Materials;
    }

    void InitSprite(TPSpriteData record, TPSpriteCell cell, Color color, Transform parent)
    {
        record.cell = cell;
        record.FitQuad();
        record.parentTransform = parent;
        record.color = color;
        record.shown = true;
        ShowSprite(record);
    }

    void ReleaseLayer(TPSpriteLayer layer)
    {
        if (usedLayers.Remove(layer))
            changes |= Changes.Materials | Changes.Triangles;
    }

    void ResizeArrays()
    {
        int capacity = slots.Capacity();
        if (capacity == records.Length || (growOnly && capacity < records.Length))
            return;
        Array.Resize(ref records, capacity);
        Array.Resize(ref vertices, capacity * TPSpriteData.CornerCount);
        Array.Resize(ref uvs, vertices.Length);
        Array.Resize(ref colors, vertices.Length);
    }

    // By index, because the handler of an animation may create and free sprites.
    void UpdateAll()
    {
        for (int slot = 0; slot < records.Length; slot++)
            UpdateSprite(records[slot]);
        updateCounter++;
    }

    /// A parent goes before its children. One that is hidden, or is its own ancestor, lends them its last matrix.
    void UpdateSprite(TPSpriteData record)
    {
        if (!Holds(record) || !record.shown || record.updateStamp == updateCounter)
            return;
        record.updateStamp = updateCounter;
        UpdateSprite(record.parent);
        if (!record.shown)
            return;

        WriteVertices(record);
        if (record.uvDirty)
            WriteUVs(record);
        if (record.colorDirty)
            WriteColors(record);
        record.UpdateAnimation();
    }
}
