using System.Collections;
using VexilEngine;

/// A mark on the ground that repeats one motion for as long as it is enabled.
public abstract class TPAnimatedPlane : TPMeshPlane
{
    protected const int FadeSteps = 20;
    protected static readonly Color PaleBlue = new Color(0.6f, 0.6f, 1, 1);

    /// What moves: its own transform or a child.
    public Transform part;
    public Vector3 startScale = Vector3.one;

    protected abstract IEnumerator Animate(TPCode code);

    /// The first run has to wait for the mesh.
    public override void OnInitialize() => StartCode(Animate);

    protected override void OnEnable()
    {
        base.OnEnable();
        if (mesh == null)
            return;
        meshRenderer.enabled = true;
        StartCode(Animate);
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        StopAllPrograms();
        meshRenderer.SetShown(false);
    }

    protected void ShowFaded(Color color, int step) => ApplyColor(color - new Color(0, 0, 0, (float)step / FadeSteps));
}
