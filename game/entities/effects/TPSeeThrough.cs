using VexilEngine;

/// A tall landmark, which pales while somebody is in it or hidden behind it.
public class TPSeeThrough : MonoBehaviour
{
    const float Pale = 0.25f;
    /// The share of its way that it pales by, or comes back, in a second.
    const float FadeRate = 4;
    /// Of the ground, in units from its middle: as wide as the landmark and a vehicle, and as deep as what that hides.
    const float HalfWidth = 24;
    const float Front = -22;
    const float Back = 55;

    public Renderer bodyRenderer;
    /// Its glow, which would outshine whoever is behind it.
    public Transform glow;
    public Material solidMaterial;
    /// Nothing else may use this one, since it changes.
    public Material fadingMaterial;

    float alpha = 1;
    Vector3 glowSize;

    void Awake() => glowSize = glow.localScale;

    void Update()
    {
        float goal = HidesAnyone() ? Pale : 1;
        if (goal == alpha)
            return;
        float step = FadeRate * Time.deltaTime;
        alpha = goal < alpha ? Mathf.Max(alpha - step, goal) : Mathf.Min(alpha + step, goal);
        glow.localScale = glowSize * ((alpha - Pale) / (1 - Pale));
        fadingMaterial.color = new Color(1, 1, 1, alpha);
        bodyRenderer.material = alpha < 1 ? fadingMaterial : solidMaterial;
    }

    bool HidesAnyone()
    {
        bool hides = Hides(TPStageDirector.target.position);
        for (int i = 0; !hides && !TPInGameMenu.tutorialMode && i < TPStageDirector.pools.Length; i++)
            TPStageDirector.pools[i].ForEachActive(enemy => hides |= Hides(enemy.transform.position));
        return hides;
    }

    bool Hides(Vector3 point)
    {
        Vector3 way = point - transform.position;
        return Mathf.Abs(way.x) < HalfWidth && way.z > Front && way.z < Back;
    }
}
