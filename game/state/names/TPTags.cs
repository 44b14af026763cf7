/// The tags by which contacts are decided. The level data declares the same texts.
public static class TPTags
{
    // The hero and the two vehicles. Each is also the name of its object.
    public const string Player = "Player";
    public const string Walker = "Walker";
    public const string Skimmer = "Skimmer";

    // What hurts the hero. Each is also the name of the pooled objects, followed by their slot number.
    public const string Mite = "Mite";
    public const string Gulper = "Gulper";
    public const string Hive = "Hive";
    public const string Hopper = "Hopper";
    public const string Warden = "Warden";
    public const string Spire = "Spire";
    public const string Wisp = "Wisp";

    /// The hero's bullets and the bolts of the turrets and the skimmer.
    public const string Bullet = "Bullet";
    /// A charge in the air.
    public const string Lob = "Lob";
    /// A charge on the ground.
    public const string Charge = "Charge";
    public const string Rocket = "Rocket";
    /// The walker's beam, which hurts for as long as it touches.
    public const string Beam = "Beam";
    /// The field of the dome.
    public const string Shelter = "Shelter";
    /// The harmless blast that clears a landing place after a purchase.
    public const string Push = "Push";
    /// The blast of an exploding spire.
    public const string Crush = "Crush";
    /// Anything that mites and wisps may touch and live.
    public const string Neutral = "Neutral";

    /// What the hero's own three weapons hit with.
    public static bool IsShot(string tag) => tag == Bullet || tag == Lob || tag == Charge;

    public static bool IsVehicle(string tag) => tag == Walker || tag == Skimmer;
}
