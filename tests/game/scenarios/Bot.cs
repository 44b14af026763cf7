using System.Collections.Generic;
using VexilEngine;
using static TPStageDirector;

/// A simple player. It shoots at the nearest thing in sight, walks to the nearest spire, fetches what is dropped and
/// keeps out of the way of creatures. It uses neither domes nor the shop.
public sealed class Bot
{
    /// How well it plays.
    public sealed class Skill
    {
        public static readonly Skill Newcomer = new Skill("newcomer", 15, 0.3f);
        public static readonly Skill Casual = new Skill("casual", 9, 0.15f);
        public static readonly Skill Practised = new Skill("practised", 5, 0.08f);
        public static readonly Skill Expert = new Skill("expert", 3, 0.05f);

        public readonly string name;
        /// In frames. It looks this often, and acts on what it saw the time before.
        public readonly int reactionTime;
        /// How far it aims beside a target that is one unit away.
        public readonly float aimSpread;

        Skill(string name, int reactionTime, float aimSpread)
        {
            this.name = name;
            this.reactionTime = reactionTime;
            this.aimSpread = aimSpread;
        }
    }

    struct Threat
    {
        public Vector3 way;
        public Vector3 velocity;
    }

    const float Sight = 130;
    /// A creature this near is shot before any spire.
    const float DangerRange = 75;
    const float SpireRange = 100;
    const float ItemRange = 400;
    const float Clearance = 60;
    const float RoamingLimit = 500;
    /// In units per second. What seems faster has been put where it is.
    const float HighestSpeed = 300;
    const int Bearings = 16;

    /// The seconds from now for which it thinks ahead.
    static readonly float[] Moments = { 0.15f, 0.3f, 0.5f, 0.75f };

    readonly Thumb moveThumb;
    readonly Thumb fireThumb;
    readonly Skill skill;
    readonly List<Threat> threats = new List<Threat>();
    /// Where everything was when it last looked.
    Dictionary<Component, Vector3> places = new Dictionary<Component, Vector3>();
    Vector3? aim;
    Vector3 course;
    int frame;

    public Bot(Thumb moveThumb, Thumb fireThumb, Skill skill)
    {
        this.moveThumb = moveThumb;
        this.fireThumb = fireThumb;
        this.skill = skill;
    }

    /// To be called in every frame.
    public void Play()
    {
        if (frame++ % skill.reactionTime != 0)
            return;
        Act();
        Look();
    }

    void Act()
    {
        if (aim.HasValue)
            fireThumb.Push(aim.Value.normalized + TPGround.RandomOffset(skill.aimSpread));
        else
            fireThumb.Lift();
        if (course.magnitude > 0)
            moveThumb.Push(course);
        else
            moveThumb.Lift();
    }

    void Look()
    {
        var victims = new List<Vector3>();
        var spires = new List<Vector3>();
        var seen = new Dictionary<Component, Vector3>();
        threats.Clear();
        foreach (TPEnemyPool pool in pools)
        {
            for (int slot = 0; slot < pool.kind.poolSize; slot++)
            {
                if (!pool[slot].enabled || pool[slot].HitPoints <= 0)
                    continue;
                Watch(pool[slot], seen);
                if (pool != wardens)
                    victims.Add(WayTo(pool[slot]));
            }
        }
        TPStageObjects.wisps.ForEachActive(wisp => Watch(wisp, seen));
        triggers.ForEachActive(spire => { if (spire.HitPoints > 0) spires.Add(WayTo(spire)); });
        places = seen;

        aim = Nearest(victims, DangerRange) ?? Nearest(spires, Sight) ?? Nearest(victims, Sight);
        Vector3? nextSpire = Nearest(spires, float.MaxValue);
        Vector3? errand = Nearest(WaysToItems(), ItemRange) ?? (nextSpire?.magnitude > SpireRange ? nextSpire : null);
        course = SafeCourse((errand ?? Vector3.zero).normalized);
    }

    void Watch(Component thing, Dictionary<Component, Vector3> seen)
    {
        Vector3 place = thing.transform.position.OnGround();
        Vector3 velocity = Vector3.zero;
        if (places.TryGetValue(thing, out Vector3 before))
            velocity = (place - before) / (skill.reactionTime * GameTest.FrameTime);
        if (velocity.magnitude > HighestSpeed)
            velocity = Vector3.zero;
        threats.Add(new Threat { way = WayTo(thing), velocity = velocity });
        seen[thing] = place;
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

    /// To the lives and flares that it has room for.
    static List<Vector3> WaysToItems()
    {
        var ways = new List<Vector3>();
        if (TPGameState.lives < TPGameState.MostLives)
            new TPObjectRing<TPPickup>(TPObjectNames.HeartPickup, 2).ForEachActive(item => ways.Add(WayTo(item)));
        if (TPGameState.itemBCount < TPGameState.itemBMax)
            new TPObjectRing<TPPickup>(TPObjectNames.FlarePickup, 2).ForEachActive(item => ways.Add(WayTo(item)));
        return ways;
    }

    /// Of all bearings, and of standing still, the one that leads on and keeps clear of what is coming.
    Vector3 SafeCourse(Vector3 wish)
    {
        Vector3 best = Vector3.zero;
        float least = Risk(best);
        for (int i = 0; i < Bearings; i++)
        {
            Vector3 heading = Quaternion.Euler(0, 360f / Bearings * i, 0) * Vector3.forward;
            float risk = Risk(heading) - Vector3.Dot(heading, wish) / 2;
            if (risk >= least)
                continue;
            least = risk;
            best = heading;
        }
        return best;
    }

    float Risk(Vector3 heading)
    {
        Vector3 place = target.position + heading * 50;
        float risk = Mathf.Max(0, Mathf.Max(Mathf.Abs(place.x), Mathf.Abs(place.z)) - RoamingLimit) / 50;
        foreach (Threat threat in threats)
        {
            Vector3 approach = threat.velocity - heading * TPGameState.HeroSpeed;
            float nearest = Clearance;
            foreach (float moment in Moments)
                nearest = Mathf.Min(nearest, (threat.way + approach * moment).magnitude);
            float closeness = 1 - nearest / Clearance;
            risk += 4 * closeness * closeness;
        }
        return risk;
    }
}
