using VexilEngine;

/// An object that builds its own square mesh when it starts. Programs colour it through its vertex colours.
public abstract class TPQuad : TPObjectSuper
{
    static readonly int[] Triangles = { 0, 1, 2, 2, 1, 3 };

    public Material material;
    /// The corners of the part of the texture that it shows.
    public Vector2 uvMin = new Vector2(0, 0);
    public Vector2 uvMax = new Vector2(1, 1);
    public Color colour = Color.white;

    /// Null until it has started.
    protected Mesh mesh;
    protected MeshRenderer meshRenderer;

    protected abstract TPColorKind ColorKind { get; }

    /// Lower left, upper left, lower right and upper right, as seen from the front.
    protected abstract Vector3[] Corners { get; }

    protected virtual Color StartColour => colour;

    public void ApplyUv()
    {
        SetMaterial(material);
        mesh.uv = new[] { uvMin, new Vector2(uvMin.x, uvMax.y), new Vector2(uvMax.x, uvMin.y), uvMax };
    }

    public override void SetMaterial(Material value) => meshRenderer.material = value;

    public override void ApplyColor(Color color) => mesh.colors = new[] { color, color, color, color };

    protected void Start()
    {
        SetUpTarget(ColorKind);
        mesh = gameObject.AddComponent<MeshFilter>().mesh;
        meshRenderer = gameObject.AddComponent<MeshRenderer>();
        meshRenderer.castShadows = false;
        meshRenderer.receiveShadows = false;
        mesh.vertices = Corners;
        mesh.triangles = Triangles;
        ApplyUv();
        this.SetColor(StartColour);
        OnInitialize();
    }
}
