using System;
using VexilEngine;
using Object = VexilEngine.Object;

/// Creates game objects from resources and prefabs, places and parents them, and works on whole hierarchies.
/// The "load" operations give null for a missing resource; those that return a component, also when there is none.
public static class TPObjectFactory
{
    /// The framework's own generator, apart from the engine's.
    public static readonly System.Random random = new System.Random(DateTime.Now.Millisecond);

    public static GameObject LoadGameObject(string path, Vector3 position, string name = null)
    {
        return InstantiateAt((GameObject)Resources.Load(path), position, name);
    }

    public static GameObject LoadGameObject(string path, string name = null) =>
        LoadGameObject(path, Vector3.zero, name);

    /// The position counts only when there is no parent.
    public static GameObject LoadGameObjectUnder(GameObject parent, string path, Vector3 position, string name = null)
    {
        GameObject created = LoadGameObject(path, position, name);
        return parent != null && created != null ? AttachToParent(parent, created) : created;
    }

    public static GameObject LoadGameObjectUnder(GameObject parent, string path, string name = null)
    {
        return LoadGameObjectUnder(parent, path, Vector3.zero, name);
    }

    public static TPObjectSuper LoadObject(string path, Vector3 position, Quaternion rotation, string componentName)
    {
        return Place(LoadGameObject(path), componentName, position, rotation);
    }

    public static TPObjectSuper LoadObject(string path, Vector3 position, Quaternion rotation, Type type)
    {
        return Place(LoadGameObject(path), type, position, rotation);
    }

    public static TPObjectSuper LoadObject(string path, Vector3 position, Quaternion rotation)
    {
        return LoadObject(path, position, rotation, typeof(TPObjectSuper));
    }

    public static TPObjectSuper LoadObject(string path, Vector3 position, string componentName)
    {
        return Place(LoadGameObject(path), componentName, position, null);
    }

    public static GameObject LoadPlaced(string path, Vector3 position, Quaternion rotation)
    {
        return Placed(LoadGameObject(path), position, rotation);
    }

    public static GameObject Clone(Object prefab) => (GameObject)Object.Instantiate(prefab);

    public static GameObject InstantiateAt(Object prefab, Vector3 position, string name = null)
    {
        if (prefab == null)
            return null;
        var copy = (GameObject)Object.Instantiate(prefab, position, Quaternion.identity);
        if (!string.IsNullOrEmpty(name))
            copy.name = name;
        return copy;
    }

    /// A copy that stands and faces as its new parent does.
    public static GameObject InstantiateUnder(Object prefab, Transform parent)
    {
        var copy = (GameObject)Object.Instantiate(prefab, parent.position, parent.rotation);
        copy.transform.parent = parent;
        return copy;
    }

    public static TPObjectSuper InstantiateObject(Object prefab, Vector3 position, Type type)
    {
        return Place(InstantiateAt(prefab, position), type, null, null);
    }

    public static TPObjectSuper CloneObject(Object prefab, Vector3 position, Quaternion rotation, Type type)
    {
        return Place(Clone(prefab), type, position, rotation);
    }

    public static TPObjectSuper CloneObject(Object prefab, Vector3 position, Quaternion rotation)
    {
        return CloneObject(prefab, position, rotation, typeof(TPObjectSuper));
    }

    public static TPObjectSuper CloneObject(Object prefab, Vector3 position, Type type)
    {
        return Place(Clone(prefab), type, position, null);
    }

    public static TPObjectSuper CloneObject(Object prefab, Vector3 position)
    {
        return CloneObject(prefab, position, typeof(TPObjectSuper));
    }

    public static TPObjectSuper CloneObject(Object prefab, Type type) => Place(Clone(prefab), type, null, null);

    public static GameObject ClonePlaced(Object prefab, Vector3 position, Quaternion rotation)
    {
        return Placed(Clone(prefab), position, rotation);
    }

    /// Snaps the child onto the parent or, with `keepLocal`, keeps its old local position under it. Null detaches.
    public static GameObject AttachToParent(GameObject parent, GameObject child, bool keepLocal = false)
    {
        if (child == null)
            return null;
        Vector3 offset = child.transform.localPosition;
        AttachTransform(parent != null ? parent.transform : null, child.transform);
        if (keepLocal)
            child.transform.localPosition = offset;
        return child;
    }

    public static Transform AttachTransform(Transform parent, Transform child)
    {
        child.parent = parent;
        if (parent != null)
            child.position = parent.position;
        return child;
    }

    public static GameObject AttachNamed(GameObject parent, GameObject child, string name)
    {
        if (parent != null)
            AttachToParent(parent, child);
        child.name = name;
        return child;
    }

    /// The children as they are now, safe to walk while they are being detached.
    public static Transform[] ChildrenOf(Transform parent)
    {
        var children = new Transform[parent.childCount];
        for (int i = 0; i < children.Length; i++)
            children[i] = parent.GetChild(i);
        return children;
    }

    public static void SetLayerRecursive(Transform root, int layer)
    {
        foreach (Transform child in root)
            SetLayerRecursive(child, layer);
        root.gameObject.layer = layer;
    }

    public static void SetLayerRecursive(GameObject root, int layer) => SetLayerRecursive(root.transform, layer);

    public static void SetActiveRecursive(GameObject root, bool active) => root.SetActiveRecursively(active);

    public static void DestroyRecursive(GameObject root)
    {
        foreach (Transform child in ChildrenOf(root.transform))
            DestroyRecursive(child.gameObject);
        Object.Destroy(root);
    }

    /// Takes a hierarchy apart and destroys every object in it that has no component of exactly the type `keep`.
    public static void DestroyTreeExcept(GameObject root, Type keep)
    {
        foreach (Transform child in ChildrenOf(root.transform))
        {
            child.parent = null;
            DestroyTreeExcept(child.gameObject, keep);
        }
        if (!Array.Exists(root.GetComponents(typeof(Component)), component => component.GetType() == keep))
            Object.Destroy(root);
    }

    /// Frees the pooled objects, then the assets that only they used, then the managed heap.
    public static void ReleaseUnused()
    {
        TPObjectPool.DestroyAll();
        Resources.UnloadUnusedAssets();
        GC.Collect();
    }

    internal static TPObjectSuper Place(GameObject created, string componentName, Vector3? position,
                                        Quaternion? rotation)
    {
        return created != null ? PlaceThrough(created.GetComponent(componentName), created, position, rotation) : null;
    }

    internal static TPObjectSuper Place(GameObject created, Type type, Vector3? position, Quaternion? rotation)
    {
        return created != null ? PlaceThrough(created.GetComponent(type), created, position, rotation) : null;
    }

    static GameObject Placed(GameObject created, Vector3 position, Quaternion rotation)
    {
        Place(created, typeof(TPObjectSuper), position, rotation);
        return created;
    }

    /// Places through the framework component if there is one, so that its snapshots follow. The rotation is then added
    /// to the prefab's; a bare transform takes it as it is.
    static TPObjectSuper PlaceThrough(Component found, GameObject created, Vector3? position, Quaternion? rotation)
    {
        var component = (TPObjectSuper)found;
        if (component != null)
        {
            if (position.HasValue)
                component.SetLocalPosition(position.Value);
            if (rotation.HasValue)
                component.RotateBy(rotation.Value);
            return component;
        }
        if (position.HasValue)
            created.transform.position = position.Value;
        if (rotation.HasValue)
            created.transform.localRotation = rotation.Value;
        return null;
    }
}
