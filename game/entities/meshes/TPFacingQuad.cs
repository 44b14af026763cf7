using VexilEngine;

/// A quad that is turned toward a camera in every frame.
public abstract class TPFacingQuad : TPQuad
{
    /// The main camera when left empty.
    public Camera viewCamera;

    TPObjectLink cameraLink;

    protected override Vector3[] Corners => new[]
    {
        new Vector3(0.5f, -0.5f, 0), new Vector3(0.5f, 0.5f, 0),
        new Vector3(-0.5f, -0.5f, 0), new Vector3(-0.5f, 0.5f, 0),
    };

    public override void OnReturnToPool() => cameraLink?.Detach(gameObject);

    protected abstract void Face(TPObjectLink link);

    void Update()
    {
        if (viewCamera == null)
            viewCamera = Camera.main;
        if (viewCamera == null)
            return;
        cameraLink = cameraLink?.Update(viewCamera, gameObject) ?? TPObjectLink.Attach(viewCamera, gameObject);
        Face(cameraLink);
    }
}
