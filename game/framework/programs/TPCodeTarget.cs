using VexilEngine;

public delegate void TPColorHandler(TPCode code, Color color);
public delegate void TPPositionHandler(TPCode code, Vector3 position);
public delegate void TPRotationHandler(TPCode code, Quaternion rotation);
public delegate void TPScaleHandler(TPCode code, Vector3 scale);

/// What programs animate: three snapshots of one object, and the routes between them and the engine.
///
/// The `Set...` operations without arguments apply the current snapshot to the object; the `Get...` operations of the
/// same names capture the object into the start and current snapshots.
public sealed class TPCodeTarget
{
    /// Where the running command started.
    public TPObjectVar start;
    /// What the object shows.
    public TPObjectVar current;
    /// Where the running command is going.
    public TPObjectVar target;

    /// Set for a driven target, which reports to the callbacks and never touches the host's components.
    public TPCode code;
    /// The object shows `lookRotation` instead of `rotation`.
    public bool lookMode;
    public TPColorKind colorKind;

    // Shared by all framework components of the game object; see `TPObjectSuper`.
    public bool destroyWithParent;
    public bool destroyOnDisable;
    public bool notifyOnDisable;
    public bool destroying;
    public bool destroyNotified;

    readonly TPColorHandler onColor;
    readonly TPPositionHandler onPosition;
    readonly TPRotationHandler onRotation;
    readonly TPScaleHandler onScale;
    readonly MonoBehaviour host;
    readonly Transform transform;
    /// When set, it is moved in place of the transform.
    Rigidbody rigidbody;

    public TPCodeTarget(MonoBehaviour host)
    {
        this.host = host;
        transform = host.transform;
        start.ReadTransform(transform);
        current = target = start;
    }

    public TPCodeTarget(MonoBehaviour host, TPColorHandler onColor, TPPositionHandler onPosition,
                        TPRotationHandler onRotation, TPScaleHandler onScale)
    {
        this.host = host;
        transform = host.transform;
        ResetStates();
        this.onColor = onColor;
        this.onPosition = onPosition;
        this.onRotation = onRotation;
        this.onScale = onScale;
    }

    bool Driven => code != null;

    Quaternion ShownRotation => lookMode ? current.lookRotation : current.rotation;

    /// The material that carries the host's colour, if there is one.
    Material HostMaterial => host.renderer != null ? host.renderer.material : null;

    public MonoBehaviour GetHost() => host;
    public Rigidbody GetRigidbody() => rigidbody;
    public void SetRigidbody(Rigidbody body) => rigidbody = body;

    public void ResetStates()
    {
        start.Reset();
        current.Reset();
        target.Reset();
    }

    public void SetLocalPosition()
    {
        if (Driven)
            onPosition?.Invoke(code, current.position);
        else if (rigidbody != null)
            rigidbody.MovePosition(current.position);
        else
            transform.localPosition = current.position;
    }

    public void SetLocalScale()
    {
        if (Driven)
            onScale?.Invoke(code, current.scale);
        else
            transform.localScale = current.scale;
    }

    public void SetLocalRotation()
    {
        if (colorKind != TPColorKind.ColorKindRenderer && colorKind != TPColorKind.ColorKindMesh)
            return;
        if (!DivertRotation(ShownRotation))
            transform.localRotation = ShownRotation;
    }

    /// Applies the look rotation if it is the one shown.
    public void ApplyLook()
    {
        if (lookMode)
            SetLocalRotation();
    }

    /// Leaving look mode keeps the facing, so the object does not jump.
    public void SetLookMode(bool on)
    {
        if (lookMode && !on)
        {
            start.rotation = start.lookRotation;
            current.rotation = current.lookRotation;
        }
        lookMode = on;
        SetLocalRotation();
    }

    public void SetColor()
    {
        if (Driven)
        {
            onColor?.Invoke(code, current.color);
            return;
        }
        switch (colorKind)
        {
            case TPColorKind.ColorKindRenderer:
                if (HostMaterial != null)
                    HostMaterial.color = current.color;
                break;
            case TPColorKind.ColorKindFacingBillboard:
            case TPColorKind.ColorKindMesh:
            case TPColorKind.ColorKindAxialBillboard:
                ((TPObjectSuper)host).ApplyColor(current.color);
                break;
            case TPColorKind.ColorKindGuiTexture:
                if (host.guiTexture != null)
                    host.guiTexture.color = current.color;
                break;
        }
    }

    /// With `takeColor` the material's colour becomes the current one.
    public void SetMaterial(Material material, bool takeColor)
    {
        if (Driven && !takeColor)
            return;
        Renderer renderer = host.renderer;
        if (renderer != null)
            renderer.material = material;
        if (takeColor && material != null && (Driven || renderer != null))
            current.color = material.color;
    }

    /// Faces the link's camera, keeping the object's own spin.
    public void ApplyLinkRotation(TPObjectLink link) => SetWorldRotation(link.facing * current.rotation);

    /// Writes the corners of a quad that lies along the object's direction and shows its face to the link's camera.
    /// They are offsets in world orientation, so the object's own rotation is reset.
    public void BuildBeamQuad(TPObjectLink link, ref Vector3[] vertices, float width, float length)
    {
        Vector3 along = ShownRotation * Vector3.forward;
        Vector3 right = Vector3.Cross(link.forward, along);
        right = TPTweenMath.IsZero(right) ? link.right : right.normalized;
        Vector3 up = Vector3.Cross(right, link.forward).normalized;

        along *= length;
        right *= width;
        up *= width;
        vertices[0] = -up - right;
        vertices[1] = -up + right;
        vertices[2] = along + up - right;
        vertices[3] = along + up + right;
        SetWorldRotation(Quaternion.identity);
    }

    public Vector3 GetLocalPosition()
    {
        StorePosition(Driven ? current.position : transform.localPosition);
        return current.position;
    }

    public Vector3 GetLocalScale()
    {
        StoreScale(GetScale());
        return current.scale;
    }

    public Quaternion GetLocalRotation()
    {
        Quaternion rotation = Driven ? ShownRotation : transform.localRotation;
        if (lookMode)
            StoreLookRotation(rotation);
        else
            StoreRotation(rotation);
        return rotation;
    }

    public Color GetColor()
    {
        if (Driven)
            MarkColorStart();
        else if (colorKind == TPColorKind.ColorKindRenderer && HostMaterial != null)
            StoreColor(HostMaterial.color);
        else if (colorKind == TPColorKind.ColorKindGuiTexture && host.guiTexture != null)
            StoreColor(host.guiTexture.color);
        return current.color;
    }

    public void CaptureAll()
    {
        GetColor();
        GetLocalPosition();
        GetLocalRotation();
        GetLocalScale();
    }

    public void CaptureRendererColor()
    {
        if (HostMaterial != null)
            current.color = HostMaterial.color;
    }

    public void CaptureWorldRotation()
    {
        TPTweenMath.SetLookRotation(ref current, Driven ? current.lookRotation : transform.rotation);
    }

    // These touch only the snapshots.
    public Vector3 GetCurrentPosition() => current.position;
    public Vector3 GetCurrentScale() => current.scale;
    public Vector3 GetWorldPosition() => Driven ? current.position : transform.position;
    public Vector3 GetScale() => Driven ? current.scale : transform.localScale;
    public Vector3 GetLookForward() => (current.lookRotation * Vector3.forward).normalized;
    public void SetCurrentPosition(Vector3 position) => current.position = position;
    public void AddCurrentPosition(Vector3 offset) => current.position += offset;
    public void MoveForward(float distance) => current.position += GetLookForward() * distance;
    public void SetCurrentColor(Color color) => current.color = color;
    public void SetCurrentRGB(float red, float green, float blue) => current.SetRGB(new Color(red, green, blue, 0));

    public void MarkColorStart() => start.color = current.color;
    public void MarkPositionStart() => start.position = current.position;
    public void MarkScaleStart() => start.scale = current.scale;
    public void MarkLookStart() => start.lookRotation = current.lookRotation;
    public void MarkRotationStart() => start.rotation = current.rotation;

    public void StoreColor(Color color) => start.color = current.color = color;
    public void StoreAlpha(float alpha) => start.color.a = current.color.a = alpha;
    public void StorePosition(Vector3 position) => start.position = current.position = position;
    public void StoreScale(Vector3 scale) => start.scale = current.scale = scale;
    public void StoreLookRotation(Quaternion look) => start.lookRotation = current.lookRotation = look;
    public void StoreRotation(Quaternion rotation) => start.rotation = current.rotation = rotation;

    /// Jumps to a position; a move that is under way keeps its path, shifted.
    public void RelocateTo(Vector3 position)
    {
        Vector3 offset = position - current.position;
        current.position = position;
        start.position += offset;
        target.position += offset;
        SetLocalPosition();
    }

    public void ShiftBy(Vector3 offset) => RelocateTo(current.position + offset);

    void SetWorldRotation(Quaternion rotation)
    {
        if (!DivertRotation(rotation))
            transform.rotation = rotation;
    }

    /// Hands a rotation to the callback or the rigid body; false when it is the transform's to take.
    bool DivertRotation(Quaternion rotation)
    {
        if (Driven)
            onRotation?.Invoke(code, rotation);
        else if (rigidbody != null)
            rigidbody.MoveRotation(rotation);
        else
            return false;
        return true;
    }
}
