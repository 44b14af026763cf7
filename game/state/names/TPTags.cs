using System;
using System.Collections.Generic;
using VexilEngine;

/// The tags by which contacts are decided. The level data declares them by these names.
public enum TPTag
{
    /// Any tag that the scripts do not know.
    Other,

    Player,
    Walker,
    Skimmer,

    // What hurts the hero.
    Mite,
    Gulper,
    Hive,
    Hopper,
    Warden,
    Spire,
    Wisp,

    /// The hero's bullets and the bolts of the turrets and the skimmer.
    Bullet,
    /// A charge in the air.
    Lob,
    /// A charge on the ground.
    Charge,
    Rocket,
    /// The walker's beam, which hurts for as long as it touches.
    Beam,
    /// The field of the dome.
    Shelter,
    /// The harmless blast that clears a landing place after a purchase.
    Push,
    /// The blast of an exploding spire.
    Crush,
    /// Anything that mites and wisps may touch and live.
    Neutral,
    /// Any tag that begins with this word: a further thing for the skimmer's zones to count.
    Foe,
}

public static class TPTags
{
    static readonly string[] Names = Enum.GetNames(typeof(TPTag));

    /// By instance ID. The engine makes a new string each time a tag is read, and nothing in the game changes its tag.
    static readonly Dictionary<int, TPTag> known = new Dictionary<int, TPTag>();

    public static TPTag Tag(this Collider collider)
    {
        int id = collider.GetHashCode();
        if (!known.TryGetValue(id, out TPTag tag))
            known[id] = tag = Parse(collider.tag);
        return tag;
    }

    /// For the start of a level.
    public static void ForgetColliders() => known.Clear();

    /// What the hero's own three weapons hit with.
    public static bool IsShot(this TPTag tag) => tag == TPTag.Bullet || tag == TPTag.Lob || tag == TPTag.Charge;

    public static bool IsHostile(this TPTag tag) => tag >= TPTag.Mite && tag <= TPTag.Wisp;

    public static bool IsVehicle(this TPTag tag) => tag == TPTag.Walker || tag == TPTag.Skimmer;

    static TPTag Parse(string text)
    {
        if (text.StartsWith(nameof(TPTag.Foe), StringComparison.Ordinal))
            return TPTag.Foe;
        int index = Array.IndexOf(Names, text);
        return index < 0 ? TPTag.Other : (TPTag)index;
    }
}
