using VexilEngine;

/// Tells the physics, once, which colliders of the level pass through each other. Contacts are decided by tag and
/// most things burst on a tag they do not know, so friendly fire must never be reported. Empty entries are skipped.
public class TPCollisionSetup : MonoBehaviour
{
    public Collider[] bullets;
    public Collider[] bolts;
    public Collider[] lobs;
    public Collider[] charges;
    public Collider[] wardens;
    /// Things that crowd together without touching, such as the tutorial's drones.
    public Collider[] crowd;
    /// Things that only creatures and vehicles may touch.
    public Collider[] bystanders;

    public Collider hero;
    /// The one friendly thing that charges do meet: it draws them in.
    public Collider dome;
    /// The two vehicles and the beam.
    public Collider[] vehicles;
    public Collider[] turrets;

    void Start()
    {
        Collider[] heroOnly = { hero };
        Collider[] domeOnly = { dome };

        Ignore(turrets, turrets, vehicles, heroOnly);
        Ignore(bullets, bullets, bolts, lobs, charges, bystanders, heroOnly, domeOnly, vehicles, turrets);
        Ignore(bolts, bolts, lobs, charges, bystanders, heroOnly, domeOnly, vehicles, turrets);
        Ignore(lobs, lobs, bystanders, heroOnly, domeOnly, vehicles, turrets);
        Ignore(charges, charges, bystanders, heroOnly, vehicles, turrets);
        Ignore(bystanders, bystanders, heroOnly, domeOnly, turrets);
        Ignore(crowd, crowd);
        if (TPInGameMenu.tutorialMode || wardens.Length == 0)
            return;
        Ignore(crowd, new[] { wardens[0] }, bystanders);
        Ignore(wardens, wardens);
    }

    /// Pairs every member of a group with every member of the others, which may include the group itself.
    static void Ignore(Collider[] group, params Collider[][] others)
    {
        foreach (Collider[] other in others)
        {
            for (int i = 0; i < group.Length; i++)
            {
                for (int j = other == group ? i + 1 : 0; j < other.Length; j++)
                    IgnorePair(group[i], other[j]);
            }
        }
    }

    static void IgnorePair(Collider a, Collider b)
    {
        if (a != null && b != null)
            Physics.IgnoreCollision(a, b);
    }
}
