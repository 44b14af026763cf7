using VexilEngine;

/// A camera's directions, worked out once per frame and shared by all the billboards that face it.
/// One of them, the user, keeps the link up to date; when it goes away the next caller takes over.
public sealed class TPObjectLink
{
    /// Looks back at the reference.
    public Quaternion facing = Quaternion.identity;
    public Vector3 forward;
    public Vector3 right;

    Component reference;
    GameObject referenceObject;
    Transform referenceTransform;
    GameObject user;

    public static TPObjectLink Attach(Component reference, GameObject user)
    {
        return TPObjectSuper.GetLink(reference)?.Update(reference, user);
    }

    public void Init(Component component)
    {
        if (component == null)
            return;
        reference = component;
        referenceObject = component.gameObject;
        referenceTransform = component.transform;
    }

    /// Call once per frame and keep the result: it is another link when the camera has changed.
    public TPObjectLink Update(Component camera, GameObject caller)
    {
        if (camera == null)
            return this;
        if (camera != reference)
            return Attach(camera, caller);

        if (user == null || !user.active)
            SetUser(caller);
        else if (user == caller)
            Recompute();
        return this;
    }

    public void SetUser(GameObject caller)
    {
        if (caller == user)
            return;
        Recompute();
        user = caller;
    }

    public void Detach(GameObject caller)
    {
        if (user == caller)
            user = null;
    }

    public void Recompute()
    {
        if (!referenceObject.active)
            return;
        forward = referenceTransform.TransformDirection(Vector3.forward);
        right = referenceTransform.TransformDirection(Vector3.right);
        facing = Quaternion.LookRotation(-forward, referenceTransform.TransformDirection(Vector3.up));
    }
}
