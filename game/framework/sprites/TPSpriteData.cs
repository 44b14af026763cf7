using VexilEngine;

/// Where a sprite is and what colour it has. It hangs under another record, under an engine transform, or in the world.
public partial class TPSpriteData
{
    public TPSpriteData parent;
    /// Counts only while there is no parent record.
    public Transform parentTransform;
    public Vector3 position;
    public Quaternion rotation;
    public Vector3 scale;
    public Color color;
    /// The local matrix must be rebuilt.
    public bool matrixDirty;
    /// The vertex colours must be rewritten.
    public bool colorDirty;

    Matrix4x4 localMatrix;
    Matrix4x4 worldMatrix;

    public TPSpriteData()
    {
        Reset();
    }

    public void Reset()
    {
        parent = null;
        parentTransform = null;
        position = Vector3.zero;
        rotation = Quaternion.identity;
        scale = Vector3.one;
        color = new Color(0.5f, 0.5f, 0.5f, 0.5f);
        localMatrix = worldMatrix = Matrix4x4.identity;
    }

    public void Release() => Reset();

    /// As of the last update.
    public Vector3 GetWorldPosition() => worldMatrix.MultiplyPoint(Vector3.zero);

    public Vector3 TransformPoint(Vector3 point) => worldMatrix.MultiplyPoint(point);

    public Vector3 InverseTransformPoint(Vector3 point) => worldMatrix.inverse.MultiplyPoint(point);

    public void ForceUpdate()
    {
        if (matrixDirty)
            localMatrix = Matrix4x4.TRS(position, rotation, scale);
        matrixDirty = false;

        if (parent != null)
            worldMatrix = parent.worldMatrix * localMatrix;
        else
            worldMatrix = parentTransform != null ? parentTransform.localToWorldMatrix * localMatrix : localMatrix;
    }

    /// Keeps the position and the scale as they appear; the rotation is not converted.
    public void SetParent(TPSpriteData record)
    {
        if (record == parent)
            return;
        if (parent != null)
            LeaveFrame(parent.TransformPoint(position), parent.scale);
        parent = record;
        if (parent != null)
            EnterFrame(parent.InverseTransformPoint(position), parent.scale);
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

    void LeaveFrame(Vector3 outerPosition, Vector3 frameScale)
    {
        position = outerPosition;
        for (int axis = 0; axis < 3; axis++)
            scale[axis] *= frameScale[axis];
        matrixDirty = true;
    }

    void EnterFrame(Vector3 innerPosition, Vector3 frameScale)
    {
        position = innerPosition;
        for (int axis = 0; axis < 3; axis++)
        {
            if (frameScale[axis] != 0)
                scale[axis] /= frameScale[axis];
        }
        matrixDirty = true;
    }
}
