using System;
using System.Collections;
using VexilEngine;

/// Shows one sprite on its game object, where programs move, colour and hide it like any other object.
/// It shows the animation set with the index, else the one with the name, else the cell.
public class TPSprite : TPObjectSuper
{
    public string animationSetName;
    public Color color = TPSpriteData.DefaultColor;
    public int animationSetIndex = -1;
    public int cellIndex = -1;

    TPSpriteData record;

    /// Null until the object has started.
    public TPSpriteData spriteData => record;

    public void SetFlip(TPSpriteFlip bits) => record.SetFlip(bits);
    public void ToggleFlip(TPSpriteFlip bits) => record.ToggleFlip(bits);
    public void FlipHorizontal() => record.FlipHorizontal();
    public void FlipVertical() => record.FlipVertical();
    public void FlipBoth() => record.FlipBoth();

    public bool Play(string name, TPSpritePlayMode mode, float speed) => record.Play(name, mode, speed);
    public bool PlayDefault(TPSpritePlayMode mode, float speed) => record.PlayDefault(mode, speed);
    public void SetAnimationHandler(TPSpriteAnimationHandler handler) => record.onAnimationEvent = handler;

    public void ReleaseSprite() => record?.Release();

    public override void ApplyColor(Color value) => record.color = value;

    public override void SetVisible(bool visible)
    {
        if (TPSpriteGlobals.manager != null)
            TPSpriteGlobals.manager.SetSpriteVisible(record, visible);
        base.SetVisible(visible);
    }

    public override void DestroyObject()
    {
        ReleaseSprite();
        base.DestroyObject();
    }

    public override void DestroyKeepChildren()
    {
        ReleaseSprite();
        base.DestroyKeepChildren();
    }

    public override void DestroyChildActors(Type stopType)
    {
        if (stopType == typeof(TPObjectSuper) || stopType == typeof(TPSprite))
            ReleaseSprite();
        base.DestroyChildActors(stopType);
        // Whatever the stop type, the quad must not outlive the object.
        if (Target.destroyNotified)
            ReleaseSprite();
    }

    protected virtual void Start()
    {
        SetUpTarget(TPColorKind.ColorKindMesh);
        this.CaptureState();
        Target.StoreColor(color);
        record = new TPSpriteData(null) { color = color };
        if (TPSpriteGlobals.manager != null)
            CreateSprite(TPSpriteGlobals.manager);
        else
            StartCode(WaitForManager);
    }

    /// A manager of the same level may start later in this frame. Without one the object stays unseen.
    IEnumerator WaitForManager(TPCode code)
    {
        yield return null;
        if (TPSpriteGlobals.manager != null)
            CreateSprite(TPSpriteGlobals.manager);
    }

    void CreateSprite(TPSpriteManager manager)
    {
        TPSpriteAnimationSet set = manager.FindAnimationSet(animationSetIndex, animationSetName);
        if (set != null)
            manager.CreateFromSet(ref record, set, record.color, cachedTransform);
        else
            manager.CreateFromCellIndex(ref record, cellIndex, record.color, cachedTransform);
        OnInitialize();
    }
}
