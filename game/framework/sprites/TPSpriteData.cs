using VexilEngine;

/// One sprite: a quad in its manager's mesh, with a place, a colour and a frame animation but no game object.
///
/// It hangs under another record, under an engine transform, or in the world. A record that holds no slot of the mesh
/// draws nothing, but can still stand for a place.
public sealed partial class TPSpriteData
{
    public const int CornerCount = 4;
    public static readonly Color DefaultColor = new Color(0.5f, 0.5f, 0.5f, 0.5f);

    const int NoSlot = -1;

    /// In the sprite's own space: lower left, upper left, lower right, upper right.
    internal readonly Vector3[] corners = new Vector3[CornerCount];
    /// The manager's update counter when it last updated this record.
    internal int updateStamp;
    // What the manager has to write again.
    internal bool uvDirty;
    internal bool colorDirty;

    Vector3 localPosition;
    Quaternion localRotation;
    Vector3 localScale;
    Matrix4x4 localMatrix;
    Matrix4x4 worldMatrix;
    bool matrixDirty;
    Color vertexColor;

    public TPSpriteData(TPSpriteManager manager)
    {
        Reset();
        this.manager = manager;
    }

    public TPSpriteManager manager { get; internal set; }
    public TPSpriteCell cell { get; internal set; }
    /// Its quad among all those of the mesh.
    public int slotIndex { get; private set; }
    /// The material that draws it, and its quad among those of that material.
    public int layerIndex { get; private set; }
    public int layerSlot { get; private set; }
    public bool allocated => slotIndex != NoSlot;
    /// A hidden sprite keeps its slot, and its animation rests.
    public bool shown { get; internal set; }

    public TPSpriteData parent { get; private set; }
    /// Counts only while there is no parent record.
    public Transform parentTransform { get; internal set; }
    public TPSpriteAnchor anchor { get; private set; }
    public TPSpriteFlip flip { get; private set; }

    public Vector3 position
    {
        get => localPosition;
        set => SetPose(value, rotation, scale);
    }

    public Quaternion rotation
    {
        get => localRotation;
        set => SetPose(position, value, scale);
    }

    public Vector3 scale
    {
        get => localScale;
        set => SetPose(position, rotation, value);
    }

    public Color color
    {
        get => vertexColor;
        set
        {
            vertexColor = value;
            colorDirty = true;
        }
    }

    public float red
    {
        get => color.r;
        set => color = new Color(value, green, blue, alpha);
    }

    public float green
    {
        get => color.g;
        set => color = new Color(red, value, blue, alpha);
    }

    public float blue
    {
        get => color.b;
        set => color = new Color(red, green, value, alpha);
    }

    public float alpha
    {
        get => color.a;
        set => color = new Color(red, green, blue, value);
    }

    public void SetFlip(TPSpriteFlip bits)
    {
        flip = bits;
        uvDirty = true;
    }

    public void ToggleFlip(TPSpriteFlip bits) => SetFlip(flip ^ bits);
    public void FlipHorizontal() => ToggleFlip(TPSpriteFlip.Horizontal);
    public void FlipVertical() => ToggleFlip(TPSpriteFlip.Vertical);
    public void FlipBoth() => ToggleFlip(TPSpriteFlip.Both);

    public void SetAnchor(TPSpriteAnchor edges)
    {
        if (edges == anchor)
            return;
        anchor = edges;
        Anchor();
    }

    /// Gives the slot back. The record can be used for another sprite.
    public void Release()
    {
        if (manager != null)
            manager.Free(this);
        else if (allocated)
            Reset();
    }

    public void SetPose(Vector3 position, Quaternion rotation, Vector3 scale)
    {
        localPosition = position;
        localRotation = rotation;
        localScale = scale;
        matrixDirty = true;
    }

    /// Keeps the position and the scale as they appear; the rotation is not converted.
    public void SetParent(TPSpriteData record)
    {
        if (record == parent)
            return;
        // Asking a parent updates it, which must not lead back here.
        TPSpriteData oldParent = parent;
        parent = null;
        if (oldParent != null)
            LeaveFrame(oldParent.TransformPoint(position), oldParent.scale);
        if (record != null)
            EnterFrame(record.InverseTransformPoint(position), record.scale);
        parent = record;
    }

    /// As `SetParent`.
    public void SetParentTransform(Transform transform)
    {
        if (transform == parentTransform)
            return;
        if (parentTransform != null)
            LeaveFrame(parentTransform.TransformPoint(position), parentTransform.localScale);
        parentTransform = transform;
        if (parentTransform != null)
            EnterFrame(parentTransform.InverseTransformPoint(position), parentTransform.localScale);
    }

    /// Works the matrices out now, from the parent as it was last updated. A parent that holds no slot is let go.
    public void ForceUpdate()
    {
        if (parent != null && !parent.allocated)
            SetParent(null);
        if (matrixDirty)
            localMatrix = Matrix4x4.TRS(position, rotation, scale);
        matrixDirty = false;

        if (parent != null)
            worldMatrix = parent.worldMatrix * localMatrix;
        else
            worldMatrix = parentTransform != null ? parentTransform.localToWorldMatrix * localMatrix : localMatrix;
    }

    /// Both as of the last update.
    public Vector3 GetWorldPosition() => worldMatrix.MultiplyPoint(Vector3.zero);
    public Vector3 LocalTransformPoint(Vector3 point) => localMatrix.MultiplyPoint(point);

    public Vector3 TransformPoint(Vector3 point) => GetFreshWorldMatrix().MultiplyPoint(point);
    public Vector3 InverseTransformPoint(Vector3 point) => GetFreshWorldMatrix().inverse.MultiplyPoint(point);

    internal Vector3 GetWorldCorner(int index) => worldMatrix.MultiplyPoint(corners[index]);

    internal void SetIndices(int slot, int layer, int slotInLayer)
    {
        slotIndex = slot;
        layerIndex = layer;
        layerSlot = slotInLayer;
    }

    /// Shapes the quad for its cell.
    internal void FitQuad()
    {
        Vector2 size = cell.QuadSize;
        for (int i = 0; i < CornerCount; i++)
            corners[i] = new Vector3(IsRightCorner(i) ? size.x : 0, IsUpperCorner(i) ? size.y : 0, 0);
        Anchor();
    }

    internal static bool IsRightCorner(int index) => index >= 2;
    internal static bool IsUpperCorner(int index) => index % 2 == 1;

    /// Forgets everything but the state of the animation.
    internal void Reset()
    {
        manager = null;
        cell = null;
        SetIndices(NoSlot, NoSlot, NoSlot);
        shown = false;
        updateStamp = 0;
        parent = null;
        parentTransform = null;
        SetPose(Vector3.zero, Quaternion.identity, Vector3.one);
        localMatrix = worldMatrix = Matrix4x4.identity;
        anchor = TPSpriteAnchor.Center;
        color = DefaultColor;
        SetFlip(TPSpriteFlip.None);
        onAnimationEvent = null;
        playSpeed = 1;
    }

    /// Shifts the corners so that the anchored edges lie on the origin.
    void Anchor()
    {
        Vector3 low = corners[0], high = corners[CornerCount - 1];
        var origin = new Vector3(Mathf.Lerp(low.x, high.x, AnchorShare(TPSpriteAnchor.Left, TPSpriteAnchor.Right)),
                                 Mathf.Lerp(low.y, high.y, AnchorShare(TPSpriteAnchor.Bottom, TPSpriteAnchor.Top)), 0);
        for (int i = 0; i < CornerCount; i++)
            corners[i] -= origin;
    }

    /// How far across one axis of the quad the origin lies, from 0 to 1.
    float AnchorShare(TPSpriteAnchor lowEdge, TPSpriteAnchor highEdge)
    {
        TPSpriteAnchor edges = anchor & (lowEdge | highEdge);
        if (edges == lowEdge)
            return 0;
        return edges == highEdge ? 1 : 0.5f;
    }

    Matrix4x4 GetFreshWorldMatrix()
    {
        if (matrixDirty || (manager != null && updateStamp != manager.updateCounter))
            ForceUpdate();
        return worldMatrix;
    }

    void LeaveFrame(Vector3 outerPosition, Vector3 frameScale)
    {
        var outerScale = new Vector3(scale.x * frameScale.x, scale.y * frameScale.y, scale.z * frameScale.z);
        SetPose(outerPosition, rotation, outerScale);
    }

    void EnterFrame(Vector3 innerPosition, Vector3 frameScale)
    {
        Vector3 innerScale = scale;
        for (int axis = 0; axis < 3; axis++)
        {
            if (frameScale[axis] != 0)
                innerScale[axis] /= frameScale[axis];
        }
        SetPose(innerPosition, rotation, innerScale);
    }
}
