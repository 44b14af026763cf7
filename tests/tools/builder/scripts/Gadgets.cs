using System;
using System.Collections.Generic;
using VexilEngine;

public abstract class Gadget : MonoBehaviour
{
    public int slot = 7;
    [SerializeField] private string label = "hidden by some";
}

/// A script with a field of every kind, which logs what it was given.
public class Turret : Gadget
{
    [Serializable]
    public class Wave
    {
        public bool boss;
        public float wait = 7;
        public List<Wave> followers;
    }

    public bool armed = true;
    public string label;
    public float range = 2.5f;
    public Vector3 offset;
    public Quaternion groundSlope;
    public Color tint;
    public LayerMask targets;
    public Wave[] waves;
    public List<int> scores;
    public Gadget partner;
    public Transform muzzle;
    public GameObject[] shots;
    public Material paint;
    public Manual manual;

    static void Log(FormattableString text) => Debug.Log(FormattableString.Invariant(text));

    void Awake()
    {
        Log($"numbers {slot} {armed} {range} '{label}' {targets.value} {scores.Count}");
        Log($"offset {offset.x} {offset.y} {offset.z}, slope {Mathf.Round(groundSlope.eulerAngles.y)}");
        Log($"tint {tint.r} {tint.g} {tint.a}");
        foreach (Wave wave in waves)
            Log($"wave {wave.boss} {wave.wait} {wave.followers.Count}");
        foreach (GameObject shot in shots)
            Log($"shot {(shot ? shot.name + " " + shot.active : "none")}");
        if (partner != null)
            Log($"{name}'s partner is the {partner.GetType().Name} of {partner.name}");
        if (muzzle != null)
            Log($"{name}'s muzzle is below {muzzle.parent.name}");
        if (paint != null)
            Log($"paint {paint.name}");
        if (manual != null)
            Log($"{manual.pages} pages in {manual.cover.name}");
    }
}

public class Manual : ScriptableObject
{
    public int pages;
    public GameObject cover;
}

public class Lamp : Gadget
{
}

public class Guard : Gadget
{
    [Serializable]
    public class Spear
    {
        public static readonly Spear Usual = new Spear();
        public int length = 3;
    }

    public GUIStyle badge = GUIStyle.none;
    public Spear[] spears = { new Spear(), Spear.Usual };
}

[RequiredComponents(typeof(Lamp), typeof(Collider))]
public class Beacon : Gadget
{
}

/// Bears the name of a component.
public class LineRenderer : MonoBehaviour
{
}

/// Asks the engine before there is a game.
public class Eager : Gadget
{
    public float born = Time.time + 1;
    public string room = $"{Screen.width >= 0} {PlayerPrefs.GetInt("eager", 5)} {Application.isEditor}";
    public AnimationCurve curve = new AnimationCurve(new Keyframe(0, 2, 0, 0));
    public Material paint = (Material)Resources.Load("Art/Paint");
    public Material[] paints = { null, (Material)Resources.Load("Art/Paint") };
    private readonly bool missing;

    public Eager() => missing = paint == null;

    void Awake() =>
        Debug.Log($"born {born}, {room}, {curve.Evaluate(0)}, {missing}, {paint?.name} {paints[0]} {paints[1]?.name}");
}

/// Is new each time.
public class Moody : Gadget
{
    public int luck = VexilEngine.Random.Range(0, 1000000);
    public float mood = VexilEngine.Random.Range(0f, 1f);
    public int size = 3;
}

/// Reaches for a scene that is not there.
public class Greedy : Gadget
{
    public string label = new GameObject("own").name;
}

public class Villager : MonoBehaviour
{
    [Serializable]
    public class Person
    {
        public int age;
        public List<Person> family, friends, foes, neighbours;
    }

    public new string name;
    public Person self;
}
