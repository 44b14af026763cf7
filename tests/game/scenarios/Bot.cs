using System.Collections.Generic;
using VexilEngine;
using static TPStageDirector;

/// A simple player. It looks a few times a second, shoots at the nearest thing in sight and walks to the nearest
/// spire. A careful one also backs away from danger and fetches what is dropped; a careless one aims badly.
public sealed class Bot
{
    const float Sight = 130;
    const float DangerRange = 75;
    const float SpireRange = 100;
    const float RoamingLimit = 520;

    static readonly TPEnemyPool[] Pools = { mites, gulpers, hives, hoppers, wardens };

    readonly Thumb moveThumb;
    readonly Thumb fireThumb;
    readonly bool careful;
    int frame;

    public Bot(Thumb moveThumb, Thumb fireThumb, bool careful)
    {
        this.moveThumb = moveThumb;
        this.fireThumb = fireThumb;
        this.careful = careful;
    }

    /// To be called in every frame.
    public void Play()
    {
        if (frame++ % (careful ? 5 : 12) != 0)
            return;

        var threats = new List<Vector3>();
        var victims = new List<Vector3>();
        var spires = new List<Vector3>();
        foreach (TPEnemyPool pool in Pools)
        {
            for (int slot = 0; slot < pool.kind.poolSize; slot++)
            {
                if (!pool[slot].enabled || pool[slot].HitPoints <= 0)
                    continue;
                threats.Add(WayTo(pool[slot]));
                if (pool != wardens)
                    victims.Add(WayTo(pool[slot]));
            }
        }
        TPStageObjects.wisps.ForEachActive(wisp => threats.Add(WayTo(wisp)));
        triggers.ForEachActive(spire => { if (spire.HitPoints > 0) spires.Add(WayTo(spire)); });

        Vector3? spireWay = Nearest(spires, float.MaxValue);
        Aim(Nearest(victims, DangerRange) ?? Nearest(spires, Sight) ?? Nearest(victims, Sight));
        Vector3 way = spireWay?.magnitude > SpireRange ? spireWay.Value.normalized : Vector3.zero;
        Walk(careful ? Errand(way) + Escape(threats) : way);
    }

    static Vector3 WayTo(Component thing) => (thing.transform.position - target.position).OnGround();

    static Vector3? Nearest(List<Vector3> ways, float limit)
    {
        Vector3? nearest = null;
        foreach (Vector3 way in ways)
        {
            if (way.magnitude < (nearest?.magnitude ?? limit))
                nearest = way;
        }
        return nearest;
    }

    /// A life or a flare that it has room for comes before the spires.
    static Vector3 Errand(Vector3 otherwise)
    {
        var items = new List<Vector3>();
        if (TPGameState.lives < TPGameState.MostLives)
            new TPObjectRing<TPPickup>(TPObjectNames.HeartPickup, 2).ForEachActive(item => items.Add(WayTo(item)));
        if (TPGameState.itemBCount < TPGameState.itemBMax)
            new TPObjectRing<TPPickup>(TPObjectNames.FlarePickup, 2).ForEachActive(item => items.Add(WayTo(item)));
        return Nearest(items, 400)?.normalized ?? otherwise;
    }

    /// Away from what is near and a little around it, and away from the walls.
    static Vector3 Escape(List<Vector3> threats)
    {
        Vector3 escape = Vector3.zero;
        foreach (Vector3 way in threats)
        {
            float urge = 4 * (1 - way.magnitude / DangerRange);
            if (urge > 0)
                escape += (Vector3.Cross(Vector3.up, way).normalized * 0.6f - way.normalized) * urge;
        }
        Vector3 place = target.position;
        if (Mathf.Max(Mathf.Abs(place.x), Mathf.Abs(place.z)) > RoamingLimit)
            escape -= place.normalized;
        return escape;
    }

    void Aim(Vector3? way)
    {
        if (way.HasValue)
            fireThumb.Push(way.Value.normalized + TPGround.RandomOffset(careful ? 0.08f : 0.3f));
        else
            fireThumb.Lift();
    }

    void Walk(Vector3 way)
    {
        if (way.magnitude > 0.1f)
            moveThumb.Push(way);
        else
            moveThumb.Lift();
    }
}
