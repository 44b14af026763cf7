using System;
using System.Collections.Generic;
using VexilEngine;

/// The base of the game's objects: it runs programs, shares one code target with the other framework components of
/// its game object, and knows how to be hidden, pooled and destroyed together with its children.
public partial class TPObjectSuper : MonoBehaviour, ITPAnimated
{
    static readonly Dictionary<int, TPObjectLink> links = new Dictionary<int, TPObjectLink>();

    /// Set by the start-up handler of the subclass.
    protected Transform cachedTransform;
    /// The object lies in a `TPObjectPool`.
    internal bool inPool;

    TPCodeTarget codeTarget;
    bool isEnabled;

    /// Null until `GetCodeTarget` has run.
    public TPCodeTarget Target => codeTarget;

    public bool IsEnabled() => isEnabled;

    /// The game object's target: that of its first framework component, made on first use.
    public TPCodeTarget GetCodeTarget(MonoBehaviour host)
    {
        TPObjectSuper first = gameObject.GetComponent<TPObjectSuper>();
        if (first != this)
            codeTarget = first.GetCodeTarget(first);
        return codeTarget ?? (codeTarget = new TPCodeTarget(host));
    }

    public void SetColorKind(TPColorKind kind) => codeTarget.colorKind = kind;

    public void StartCode(TPProgram program) => StartDriverCode(program, null);

    /// Runs the program on the given handle, which is made first when it is null.
    public void StartCode(TPProgram program, ref TPCode code)
    {
        code = code ?? new TPCode(this, codeTarget);
        StartCoroutine(program(code));
    }

    public void StartDriverCode(TPProgram program, TPCode code) => StartCode(program, ref code);

    /// Stops coroutines started by this name. Programs started with `StartCode` have no name.
    public void StopProgram(string name) => StopCoroutine(name);

    public void StopAllPrograms() => StopAllCoroutines();

    public void SetLayer(int layer) => SetLayerRecursive(transform, layer);

    public static void SetLayerRecursive(Component root, int layer) =>
        TPObjectFactory.SetLayerRecursive(root.transform, layer);

    /// The one link of a camera, made on first use.
    public static TPObjectLink GetLink(Component reference)
    {
        if (reference == null)
            return null;
        if (!links.TryGetValue(reference.GetHashCode(), out TPObjectLink link))
        {
            link = new TPObjectLink();
            link.Init(reference);
            links.Add(reference.GetHashCode(), link);
        }
        return link;
    }

    public static void RemoveLink(VexilEngine.Object reference)
    {
        if (reference != null)
            links.Remove(reference.GetHashCode());
    }

    public static void ClearLinks() => links.Clear();

    public virtual void SetLookMode(bool on) => codeTarget.SetLookMode(on);

    /// Shows or hides the object and its direct children.
    public virtual void SetVisible(bool visible)
    {
        if (renderer != null)
            renderer.enabled = visible;
        foreach (Transform child in transform)
        {
            if (child.renderer != null)
                child.renderer.enabled = visible;
        }
    }

    public virtual void SetActive(bool active) => gameObject.SetActiveRecursively(active);

    public virtual void SetMaterial(Material material, bool takeColor) => codeTarget.SetMaterial(material, takeColor);

    public virtual void SetMaterial(Material material) => codeTarget.SetMaterial(material, false);

    /// Destroys the game object with all its children; those of the framework are told, bottom up.
    public virtual void DestroyObject()
    {
        if (!BeginDestruction())
            return;
        foreach (Transform child in TPObjectFactory.ChildrenOf(transform))
        {
            TPObjectSuper part = child.gameObject.GetComponent<TPObjectSuper>();
            if (part != null)
                part.DestroyObject();
        }
        FinishDestruction();
    }

    /// Destroys the game object and sets its framework children free, except those marked to go with their parent.
    public virtual void DestroyKeepChildren()
    {
        if (!BeginDestruction())
            return;
        foreach (Transform child in TPObjectFactory.ChildrenOf(transform))
        {
            foreach (TPObjectSuper part in child.gameObject.GetComponents<TPObjectSuper>())
            {
                if (part.codeTarget != null && part.codeTarget.destroyWithParent)
                    part.DestroyKeepChildren();
                else
                    child.parent = null;
            }
        }
        FinishDestruction();
    }

    /// Sets the children free, destroys the actors among them and then this object. Meeting a script of exactly
    /// `stopType` ends the operation there, and this object survives.
    public virtual void DestroyChildActors(Type stopType)
    {
        if (!BeginDestruction())
            return;
        foreach (Transform child in TPObjectFactory.ChildrenOf(transform))
        {
            child.parent = null;
            foreach (MonoBehaviour script in child.gameObject.GetComponents<MonoBehaviour>())
            {
                if (script.GetType() == stopType)
                    return;
                (script as TPActor)?.DestroyChildActors(stopType);
            }
        }
        FinishDestruction();
    }

    /// Shows a colour on an object that builds its own mesh; see `TPColorKind`.
    public virtual void ApplyColor(Color color) { }

    /// The end of the start-up handler.
    public virtual void OnInitialize() { }

    /// Once per game object, just before one of the destroy operations destroys it.
    public virtual void OnDestroying() { }

    /// A general hook for one object to tell another something.
    public virtual void OnNotify(object argument) { }

    /// An object that follows a point on the screen has worked out its new place.
    public virtual void OnRefresh() { }

    /// A pool has reactivated the object and hands it out again.
    public virtual void OnTakeFromPool(object argument) { }

    /// A pool takes the object back, or it is disabled while it asks to be notified.
    public virtual void OnReturnToPool() { }

    /// Follows `OnReturnToPool` when no pool was involved.
    public virtual void OnDisabledUnpooled() { }

    protected virtual void OnEnable() => isEnabled = true;

    protected virtual void OnDisable()
    {
        isEnabled = false;
        if (codeTarget == null)
            return;
        if (codeTarget.destroyOnDisable)
        {
            DestroyKeepChildren();
        }
        else if (!inPool && codeTarget.notifyOnDisable)
        {
            OnReturnToPool();
            OnDisabledUnpooled();
        }
    }

    /// The first step of every start-up handler.
    protected void SetUpTarget(TPColorKind kind)
    {
        cachedTransform = transform;
        GetCodeTarget(this).colorKind = kind;
    }

    /// False when the game object is being destroyed already.
    bool BeginDestruction()
    {
        TPCodeTarget shared = GetCodeTarget(this);
        if (shared.destroying)
            return false;
        shared.destroying = true;
        return true;
    }

    void FinishDestruction()
    {
        if (!codeTarget.destroyNotified)
        {
            codeTarget.destroyNotified = true;
            OnDestroying();
        }
        Destroy(gameObject);
    }
}
