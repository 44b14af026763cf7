using System;
using System.Collections.Generic;
using System.Reflection;
using System.Threading;
using VexilEngine;
using Object = VexilEngine.Object;

/// Calls random public members of the scripting API. Any exception is a fine answer.
public static class RandomCalls
{
    const int CallsInABurst = 200;
    const int CallsInACallback = 3;
    /// In one round, so that the frequent callbacks leave time for the rare ones.
    const int TurnsOfACallback = 8;
    const int DeepestNesting = 4;
    /// The game's only layer that collides with itself.
    const int ShotLayer = 11;

    /// What ends the process or reaches out of it.
    static readonly string[] Forbidden = { "CommitSuicide", "Quit", "OpenURL", "CaptureScreenshot" };

    /// What changes the scene under the engine's feet, and so gets a larger share.
    static readonly string[] Upheavals =
    {
        "Destroy", "DestroyImmediate", "Instantiate", "set_active", "SetActiveRecursively", "set_enabled", "set_parent",
        "AddComponent", "SendMessage", "BroadcastMessage", "StartCoroutine", "StopAllCoroutines",
    };

    static readonly List<MethodBase> members = new List<MethodBase>();
    static readonly List<MethodBase> upheavals = new List<MethodBase>();
    static readonly List<MethodBase> controls = new List<MethodBase>();
    static readonly Dictionary<string, int> turnsTaken = new Dictionary<string, int>();
    static readonly Thread mainThread = Thread.CurrentThread;

    static RandomValues values;
    static int nesting, completed;

    static RandomCalls()
    {
        foreach (Type type in typeof(GameObject).Assembly.GetExportedTypes())
        {
            if (type.IsEnum || type.IsSubclassOf(typeof(Delegate)) || type.IsSubclassOf(typeof(Attribute)))
                continue;
            members.AddRange(ListMembers(type));
        }
        upheavals.AddRange(members.FindAll(member => Array.IndexOf(Upheavals, member.Name) >= 0));
        controls.AddRange(members.FindAll(member => member.DeclaringType.Name.StartsWith("GUI")));
    }

    /// For a callback: now and then makes a few calls, above all on the objects around `caller`.
    public static void Meddle(Component caller, string callback, bool withControls = false)
    {
        // The API is for the main thread, but a log callback may be called on others.
        if (Thread.CurrentThread != mainThread || values == null || nesting >= DeepestNesting)
            return;
        turnsTaken.TryGetValue(callback, out int turns);
        // Each turn is harder to get, or the first scripts in the engine's lists would take them all.
        if (turns >= TurnsOfACallback || !values.OneIn(2 + turns * turns / 2))
            return;
        turnsTaken[callback] = turns + 1;

        nesting++;
        for (int count = 0; count < CallsInACallback; count++)
        {
            Call(withControls ? values.Pick(controls) : PickMember(), caller, callback);
            if (withControls)
                Call(values.OneIn(2) ? values.Pick(controls) : PickMember(), caller, callback);
        }
        nesting--;
        if (values.OneIn(20))
            throw new InvalidOperationException("A careless callback.");
    }

    public static object Anything() => values?.Make(typeof(object), null);

    public static void Keep(params object[] found) => Array.ForEach(found, value => values?.Keep(value));

    static void Begin(int seed) => values = new RandomValues(seed);

    static void BeginRound(Object[] sample)
    {
        turnsTaken.Clear();
        // Or time would stand still for most of a long run.
        if (values.OneIn(3))
            Time.timeScale = 1;
        Keep(sample);
        AddVictim();
        AddVictim();

        for (int count = 0; count < CallsInABurst; count++)
            Call(PickMember(), null, "");
    }

    /// Answers the number of calls that threw no exception.
    static int End()
    {
        values = null;
        Application.RegisterLogCallback(null);
        return completed;
    }

    /// A solid in front of the camera, or an object that is there already, gets meddlers among other components.
    static void AddVictim()
    {
        try
        {
            var victim = values.OneIn(3) ? (GameObject)values.Find(typeof(GameObject), null) : CreateVictim();
            values.Keep(victim);
            for (int count = 0; count < 7; count++)
                values.Keep(AddTo(victim, count % 3 == 0));
        }
        catch (Exception)
        {
            // A meddler has destroyed it already.
        }
    }

    static Component AddTo(GameObject victim, bool meddler) =>
        meddler ? victim.AddComponent<Meddler>() : victim.AddComponent(values.ComponentName());

    static GameObject CreateVictim()
    {
        var victim = values.OneIn(3) ? new GameObject() : GameObject.CreatePrimitive((PrimitiveType)values.Below(4));
        victim.name = "Victim";
        victim.layer = ShotLayer;
        if (values.OneIn(2))
            victim.AddComponent<Rigidbody>();
        if (Camera.main)
            victim.transform.position = Camera.main.transform.TransformPoint(Vector3.forward * 20);
        return victim;
    }

    static List<MethodBase> ListMembers(Type type)
    {
        const BindingFlags Own =
            BindingFlags.Public | BindingFlags.Instance | BindingFlags.Static | BindingFlags.DeclaredOnly;
        var found = new List<MethodBase>();
        foreach (MemberInfo member in type.GetMembers(Own))
        {
            if (member is MethodBase method && Array.IndexOf(Forbidden, method.Name) < 0)
                found.Add(method);
        }
        found.Sort((a, b) => string.CompareOrdinal(a.ToString(), b.ToString()));
        return found;
    }

    static MethodBase PickMember()
    {
        if (values.OneIn(4))
            return values.Pick(upheavals);
        MethodBase member = values.Pick(members);
        return values.OneIn(Rarity(member)) ? member : PickMember();
    }

    static int Rarity(MethodBase member)
    {
        // A load takes long, and sweeps away what has been built up.
        if (member.Name.StartsWith("LoadLevel") || member.Name == "UnloadUnusedAssets")
            return 60;
        Type type = member.DeclaringType;
        if (type.IsValueType || type == typeof(TextEditor) || type.Name.StartsWith("GUI"))
            return 8;
        return member.Name.StartsWith("get_") ? 2 : 1;
    }

    /// What is made as the game runs has a negative ID.
    static bool IsStored(Object target) => target && target.GetHashCode() > 0;

    static bool IsStoredAsset(Object target) => IsStored(target) && !(target is GameObject || target is Component);

    static void Call(MethodBase member, Component caller, string callback)
    {
        try
        {
            if (member.IsGenericMethodDefinition)
                member = ((MethodInfo)member).MakeGenericMethod(values.TypeArgument());
            var constructor = member as ConstructorInfo;
            object receiver = member.IsStatic || constructor != null ? null : values.Find(member.DeclaringType, caller);
            object[] arguments = Array.ConvertAll(member.GetParameters(), p => values.Make(p.ParameterType, caller));
            // The loss of a font or a skin cripples the rest of the run.
            if (member.Name.StartsWith("Destroy") && IsStoredAsset(arguments[0] as Object) && !values.OneIn(30))
                return;
            // A creature that has its own script in its prefab too would multiply without end.
            object grown = member.Name == "AddComponent" ? receiver : member.Name == "set_parent" ? arguments[0] : null;
            if (IsStored(grown as Object))
                return;
            CallTrace.Write(nesting, callback, member, receiver, arguments);
            values.Keep(constructor != null ? constructor.Invoke(arguments) : member.Invoke(receiver, arguments));
            completed++;
        }
        catch (Exception)
        {
        }
    }
}
