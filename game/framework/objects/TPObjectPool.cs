using System.Collections.Generic;
using VexilEngine;

public delegate TPObjectSuper TPObjectCreator(object argument);
public delegate Component TPComponentCreator(object argument);
public delegate void TPComponentInit(Component component, object argument);
public delegate GameObject TPGameObjectCreator(object argument);
public delegate void TPGameObjectInit(GameObject gameObject, object argument);
public delegate GameObject TPGameObjectRefCreator(ref object argument);
public delegate void TPGameObjectRefInit(GameObject gameObject, ref object argument);

/// Keeps spent objects of one kind, deactivated, and hands out the latest one instead of creating another.
/// A take calls the creator when the pool is empty, and otherwise the initialiser, which may be null.
public sealed class TPObjectPool
{
    /// Every pool that has been used since the last `ClearAll`.
    static readonly List<TPObjectPool> pools = new List<TPObjectPool>();

    readonly Stack<Object> items = new Stack<Object>();
    bool registered;

    public int Count() => items.Count;

    /// Forgets the contents of all pools without destroying them: they belong to a level that is gone.
    public static void ClearAll()
    {
        foreach (TPObjectPool pool in pools)
        {
            pool.registered = false;
            pool.items.Clear();
        }
        pools.Clear();
    }

    public static void DestroyAll()
    {
        foreach (TPObjectPool pool in pools.ToArray())
            pool.DestroyObjects();
    }

    public TPObjectSuper TakeObject(TPObjectCreator create, object argument)
    {
        var item = (TPObjectSuper)Pop();
        if (item == null)
            return create(argument);
        item.inPool = false;
        item.SetActive(true);
        item.OnTakeFromPool(argument);
        return item;
    }

    public Component TakeComponent(TPComponentCreator create, TPComponentInit initialize, object argument)
    {
        var item = (Component)Pop();
        if (item == null)
            return create(argument);
        item.gameObject.SetActiveRecursively(true);
        initialize?.Invoke(item, argument);
        return item;
    }

    public GameObject TakeGameObject(TPGameObjectCreator create, TPGameObjectInit initialize, object argument)
    {
        return TakeGameObjectRef((ref object value) => create(value),
                                 (GameObject item, ref object value) => initialize?.Invoke(item, value), ref argument);
    }

    /// The creator or the initialiser may replace the argument, to hand something back to the caller.
    public GameObject TakeGameObjectRef(TPGameObjectRefCreator create, TPGameObjectRefInit initialize,
                                        ref object argument)
    {
        var item = (GameObject)Pop();
        if (item == null)
            return create(ref argument);
        item.SetActiveRecursively(true);
        initialize?.Invoke(item, ref argument);
        return item;
    }

    public void ReleaseObject(TPObjectSuper item)
    {
        EnsureRegistered();
        if (item == null)
            return;
        item.OnReturnToPool();
        items.Push(item);
        item.inPool = true;
        item.AttachTo((GameObject)null);
        item.gameObject.SetActiveRecursively(false);
    }

    public void ReleaseComponent(Component item) => Keep(item, item != null ? item.gameObject : null);

    public void Release(GameObject item) => Keep(item, item);

    public void DestroyObjects()
    {
        for (Object item = Pop(); item != null; item = Pop())
        {
            if (item is TPObjectSuper actor)
                actor.DestroyObject();
            else
                Object.Destroy(item is Component component ? component.gameObject : (GameObject)item);
        }
    }

    void Keep(Object item, GameObject owner)
    {
        EnsureRegistered();
        if (item == null)
            return;
        items.Push(item);
        TPObjectFactory.AttachToParent(null, owner);
        owner.SetActiveRecursively(false);
    }

    /// The latest object that has not been destroyed meanwhile, or null.
    Object Pop()
    {
        EnsureRegistered();
        while (items.Count > 0)
        {
            Object item = items.Pop();
            if (item != null)
                return item;
        }
        return null;
    }

    void EnsureRegistered()
    {
        if (registered)
            return;
        registered = true;
        pools.Add(this);
    }
}
