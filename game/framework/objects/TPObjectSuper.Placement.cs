using System;
using VexilEngine;
using Object = VexilEngine.Object;

/// Creating objects, attaching them and asking where they are. Moving and colouring is in `TPImmediateOperations`.
public partial class TPObjectSuper
{
    // The creators give null when the resource is missing or the new game object lacks the component.
    public static TPObjectSuper CreateObject(Object prefab, string componentName)
    {
        return TPObjectFactory.Place(TPObjectFactory.Clone(prefab), componentName, null, null);
    }

    public static TPObjectSuper CreateObject(Object prefab, Vector3 position, string componentName)
    {
        return TPObjectFactory.Place(TPObjectFactory.Clone(prefab), componentName, position, null);
    }

    public static TPObjectSuper CreateObject(Object prefab, Type type) => TPObjectFactory.CloneObject(prefab, type);

    public static TPObjectSuper CreateObject(Object prefab, Vector3 position) =>
        TPObjectFactory.CloneObject(prefab, position);

    public static TPObjectSuper CreateObject(Object prefab, Vector3 position, Type type)
    {
        return TPObjectFactory.CloneObject(prefab, position, type);
    }

    public static TPObjectSuper CreateObject(string path)
    {
        return TPObjectFactory.Place(TPObjectFactory.LoadGameObject(path), typeof(TPObjectSuper), null, null);
    }

    public static TPObjectSuper CreateObject(string path, string componentName)
    {
        return TPObjectFactory.Place(TPObjectFactory.LoadGameObject(path), componentName, null, null);
    }

    public static TPObjectSuper CreateObject(string path, Vector3 position)
    {
        return TPObjectFactory.Place(TPObjectFactory.LoadGameObject(path), typeof(TPObjectSuper), position, null);
    }

    public static TPObjectSuper CreateObject(string path, Vector3 position, string componentName)
    {
        return TPObjectFactory.LoadObject(path, position, componentName);
    }

    public static TPObjectSuper CreateObject(string path, Vector3 position, Quaternion rotation, string componentName)
    {
        return TPObjectFactory.LoadObject(path, position, rotation, componentName);
    }

    public static GameObject CreateGameObject(string path, Vector3 position)
    {
        GameObject created = TPObjectFactory.LoadGameObject(path);
        TPObjectFactory.Place(created, typeof(TPObjectSuper), position, null);
        return created;
    }

    public static GameObject CreateGameObject(string path, Vector3 position, Quaternion rotation)
    {
        return TPObjectFactory.LoadPlaced(path, position, rotation);
    }

    /// Snaps onto the parent or, with `keepLocal`, keeps the old local position under it. Null detaches.
    public void AttachTo(GameObject parent, bool keepLocal = false)
    {
        if (parent != null && keepLocal)
        {
            Vector3 offset = cachedTransform.localPosition;
            SetParent(parent);
            this.SetLocalPosition(offset);
            return;
        }
        TPObjectFactory.AttachToParent(parent, gameObject);
        codeTarget.StorePosition(cachedTransform.position);
    }

    public void AttachTo(TPObjectSuper parent, bool keepLocal = false)
    {
        AttachTo(parent != null ? parent.gameObject : null, keepLocal);
    }

    /// Stays where it is in the world.
    public void AttachKeepPlace(GameObject parent)
    {
        SetParent(parent);
        codeTarget.StorePosition(cachedTransform.localPosition);
    }

    /// Only changes the hierarchy; the code target is not told.
    public void SetParent(GameObject parent) => cachedTransform.parent = parent != null ? parent.transform : null;

    public void MoveBy(Vector3 offset) => this.Translate(offset);
    public void MoveForward(float distance) => this.MoveForwardNow(distance);
    public void RotateBy(Vector3 axis, float angle) => this.Rotate(axis, angle);
    public void RotateBy(Quaternion turn) => this.Rotate(turn);
    public void RollBy(float angle) => this.Roll(angle);
    public void LookAt(Vector3 point) => this.LookAtPoint(point);

    public Vector3 GetWorldPosition() => cachedTransform.position;
    public Vector3 GetTransformScale() => cachedTransform.localScale;
    public Vector3 Forward() => cachedTransform.forward;
    public Vector3 Right() => cachedTransform.right;
    public Vector3 Up() => cachedTransform.up;
    public Vector3 TransformDirection(Vector3 direction) => cachedTransform.TransformDirection(direction);

    public float SqrDistanceTo(Vector3 point) => (point - GetWorldPosition()).squaredMagnitude;
    public float DistanceTo(Vector3 point) => Vector3.Distance(point, GetWorldPosition());
    public float SqrDistanceTo(TPObjectSuper other) => other != null ? SqrDistanceTo(other.GetWorldPosition()) : 0;
    public float DistanceTo(TPObjectSuper other) => other != null ? DistanceTo(other.GetWorldPosition()) : 0;
}
