using System;
using System.Collections.Generic;
using System.Reflection;
using VexilEngine;
using Object = VexilEngine.Object;

/// Calls random public members of the scripting API. Any exception is a fine answer.
public static class RandomCalls
{
    const int CallsBetweenFrames = 200;
    const int CallsInAFrame = 500;
    const int DeepestNesting = 4;

    /// What ends the process or reaches out of it.
    static readonly string[] Forbidden =
    {
        "CommitSuicide", "Quit", "OpenURL", "CaptureScreenshot", "Network", "MasterServer", "Ping",
    };

    /// What changes the scene under the engine's feet, and so gets a larger share.
    static readonly string[] Upheavals =
    {
        "Destroy", "DestroyImmediate", "Instantiate", "set_active", "SetActiveRecursively", "set_enabled", "set_parent",
        "AddComponent", "SendMessage", "BroadcastMessage", "StartCoroutine", "StopAllCoroutines",
    };

    static readonly List<MethodBase[]> membersByClass = new List<MethodBase[]>();
    static readonly List<MethodBase> upheavals = new List<MethodBase>();
    static readonly List<MethodBase> controls = new List<MethodBase>();

    static RandomValues values;
    static int callsLeft, nesting, completed;

    static RandomCalls()
    {
        foreach (Type type in typeof(GameObject).Assembly.GetExportedTypes())
        {
            if (type.IsEnum || type.IsSubclassOf(typeof(Delegate)) || type.IsSubclassOf(typeof(Attribute)))
                continue;
            List<MethodBase> members = ListMembers(type);
            if (members.Count > 0)
                membersByClass.Add(members.ToArray());
            upheavals.AddRange(members.FindAll(member => Array.IndexOf(Upheavals, member.Name) >= 0));
            if (type.Name.StartsWith("GUI"))
                controls.AddRange(members.FindAll(member => member.IsStatic));
        }
    }

    /// For a callback: now and then makes a few calls, above all on the objects around `caller`.
    public static void Meddle(Component caller, bool withControls = false)
    {
        if (values == null || nesting >= DeepestNesting || !values.OneIn(4))
            return;
        nesting++;
        for (int count = 0; count < 3; count++)
            Call(withControls && !values.OneIn(4) ? values.Pick(controls) : PickMember(), caller);
        nesting--;
    }

    public static object Yield() => values?.Make(typeof(object), null);

    static void Begin(int seed)
    {
        values = new RandomValues(seed);
        completed = 0;
    }

    static void BeforeFrame(Object[] sample)
    {
        callsLeft = CallsInAFrame;
        foreach (Object found in sample)
            values.Keep(found);
        values.Keep(AddVictim());

        for (int count = 0; count < CallsBetweenFrames; count++)
            Call(PickMember(), null);
        callsLeft = CallsInAFrame;
    }

    /// Answers the number of calls that threw no exception.
    static int End()
    {
        values = null;
        Application.RegisterLogCallback(null);
        return completed;
    }

    /// A solid in front of the camera, with meddlers among other components.
    static GameObject AddVictim()
    {
        var victim = new GameObject("Victim");
        try
        {
            if (values.OneIn(2))
                victim = GameObject.CreatePrimitive(PrimitiveType.Cube);
            if (Camera.main)
                victim.transform.position = Camera.main.transform.TransformPoint(Vector3.forward * 20);
            for (int count = 0; count < 5; count++)
                values.Keep(count % 2 == 0 ? victim.AddComponent<Meddler>() : victim.AddComponent(values.ComponentName()));
        }
        catch (Exception)
        {
            // A meddler has destroyed it already.
        }
        return victim;
    }

    static List<MethodBase> ListMembers(Type type)
    {
        const BindingFlags Own = BindingFlags.Public | BindingFlags.Instance | BindingFlags.Static | BindingFlags.DeclaredOnly;
        var members = new List<MethodBase>();
        foreach (MemberInfo member in type.GetMembers(Own))
        {
            if (member is MethodBase method && !method.ContainsGenericParameters
                && !Array.Exists(Forbidden, word => type.Name.StartsWith(word) || method.Name == word))
                members.Add(method);
        }
        members.Sort((a, b) => string.CompareOrdinal(a.ToString(), b.ToString()));
        return members;
    }

    static MethodBase PickMember()
    {
        if (values.OneIn(3))
            return values.Pick(upheavals);
        MethodBase member = values.Pick(values.Pick(membersByClass));
        // Structures are plain arithmetic, and a level load sweeps away what has been built up.
        bool isDull = member.DeclaringType.IsValueType || member.Name.StartsWith("LoadLevel");
        return isDull && !values.OneIn(5) ? PickMember() : member;
    }

    static void Call(MethodBase member, Component caller)
    {
        if (callsLeft-- <= 0)
            return;
        try
        {
            object[] arguments = Array.ConvertAll(member.GetParameters(), p => values.Make(p.ParameterType, caller));
            if (member is ConstructorInfo constructor)
                values.Keep(constructor.Invoke(arguments));
            else
                values.Keep(member.Invoke(member.IsStatic ? null : values.Find(member.DeclaringType, caller), arguments));
            completed++;
        }
        catch (Exception)
        {
        }
    }
}
