using System.Collections.Generic;
using VexilEngine;

/// Asked by a range-tested move whether it should go on.
public delegate bool TPObjectCellTest(TPCode code, ref TPObjectCell2 cell);

/// The code driver: lets programs animate something that has no transform of its own, by default a sprite record.
/// Its programs run as coroutines of a host object. Call `Release` when done with it.
public class TPObjectCell2 : ITPAnimated
{
    readonly TPCodeTarget codeTarget;
    readonly List<TPCode> codes = new List<TPCode>();
    TPObjectCell2 parent;
    TPSpriteData spriteData;

    public TPObjectCell2(TPObjectSuper host)
    {
        codeTarget = new TPCodeTarget(host, OnSetColor, OnSetPosition, OnSetRotation, OnSetScale);
        DefaultCode = new TPCode(codeTarget);
    }

    public TPCodeTarget Target => codeTarget;

    /// A handle for single commands, present while the driver runs no program.
    public TPCode DefaultCode { get; private set; }

    public TPObjectSuper GetHost() => (TPObjectSuper)codeTarget.GetHost();

    /// Stops everything and gives the sprite record back.
    public virtual void Release()
    {
        StopAllNoDefault();
        if (spriteData == null)
            return;
        parent = null;
        spriteData.Release();
        SetSpriteData(null);
    }

    public TPCode NewCode()
    {
        DefaultCode = null;
        var code = new TPCode(codeTarget);
        codes.Add(code);
        return code;
    }

    public TPCode Run(TPProgram program, TPCode code)
    {
        GetHost().StartDriverCode(program, code);
        return code;
    }

    public TPCode RunNew(TPProgram program) => Run(program, NewCode());

    public bool IsRunning(TPCode code) => code.GetEnabled() && spriteData != null;

    public void Stop(TPCode code)
    {
        code.SetEnabled(false);
        codes.Remove(code);
        RenewDefaultWhenIdle();
    }

    public void StopAll()
    {
        StopAllNoDefault();
        RenewDefaultWhenIdle();
    }

    public void StopAllNoDefault()
    {
        foreach (TPCode code in codes)
            code.SetEnabled(false);
        codes.Clear();
        DefaultCode = null;
    }

    /// Forgets the handles that have been disabled.
    public void Prune()
    {
        codes.RemoveAll(code => !code.GetEnabled());
        RenewDefaultWhenIdle();
    }

    public void Reset()
    {
        StopAll();
        codeTarget.ResetStates();
    }

    public TPSpriteData GetSpriteData() => spriteData;

    public void SetSpriteData(TPSpriteData record)
    {
        spriteData = record;
        PullAll();
    }

    // The pull operations bring the code target up to date with the sprite record.
    public void PullColor()
    {
        if (spriteData != null)
            codeTarget.StoreColor(spriteData.color);
    }

    public void PullRotation()
    {
        if (spriteData == null)
            return;
        codeTarget.current.rotation = spriteData.rotation;
        codeTarget.GetLocalRotation();
    }

    public void PullPosition()
    {
        if (spriteData != null)
            codeTarget.StorePosition(spriteData.position);
    }

    public void PullScale()
    {
        if (spriteData != null)
            codeTarget.StoreScale(spriteData.scale);
    }

    public void PullAll()
    {
        PullColor();
        PullPlacement();
    }

    public TPObjectCell2 GetParent() => parent;

    /// The record keeps its place in the world.
    public void SetParent(TPObjectCell2 driver)
    {
        if (driver == parent)
            return;
        parent = driver;
        spriteData?.SetParent(null);
        if (driver != null)
            spriteData?.SetParent(driver.spriteData);
    }

    public Transform GetParentTransform() => spriteData?.parentTransform;

    public void SetParentTransform(Transform transform)
    {
        spriteData?.SetParentTransform(transform);
        PullPlacement();
    }

    /// In the world when a record is attached.
    public Vector3 GetPosition() => spriteData != null ? spriteData.GetWorldPosition() : codeTarget.current.position;

    protected virtual void OnSetColor(TPCode code, Color color)
    {
        if (spriteData != null)
            spriteData.color = color;
    }

    protected virtual void OnSetPosition(TPCode code, Vector3 position)
    {
        if (spriteData != null)
            spriteData.position = position;
    }

    protected virtual void OnSetRotation(TPCode code, Quaternion rotation)
    {
        if (spriteData != null)
            spriteData.rotation = rotation;
    }

    protected virtual void OnSetScale(TPCode code, Vector3 scale)
    {
        if (spriteData != null)
            spriteData.scale = scale;
    }

    void PullPlacement()
    {
        PullPosition();
        PullRotation();
        PullScale();
    }

    void RenewDefaultWhenIdle()
    {
        if (codes.Count == 0)
            DefaultCode = new TPCode(codeTarget);
    }
}
