using System;
using System.Collections;
using System.Collections.Generic;
using System.Reflection;
using VexilEngine;
using Object = VexilEngine.Object;

/// Arguments of any type: ordinary ones, extreme ones, null, and objects met before, whether they still live or not.
public sealed class RandomValues
{
    const int MostKeptOfAClass = 8;
    /// More elements than 16 bits can count.
    const int Oversize = 66000;

    static readonly int[] OddIntegers = { -1, 31, 32, 255, 65536, 100000000, int.MaxValue, int.MinValue };

    static readonly float[] OddFloats =
    {
        0, -1, 1e-30f, 1e9f, 3e38f, -3e38f, float.NaN, float.PositiveInfinity, float.NegativeInfinity,
    };

    static readonly string[] Texts =
    {
        "", "..", "/", "%s%n", "a\0b", "\ud800", "two\nlines", new string('x', 5000),
        "Meddle", "Linger", "Update", "OnGUI", "OnRenderImage", "TakeNumber", "TakePoint", "TakeReference",
        "TakeAny", ".ctor", "Victim", "Player", "MainCamera", "Mite", "_Color", "_MainTex", "button", "Splash",
        "Models/Mite", "Models/Spire", "Sounds/Step", "WindowIcon",
    };

    static readonly string[] Components =
    {
        "Animation", "AudioSource", "AudioListener", "BoxCollider", "Camera", "CharacterController", "ConstantForce",
        "EllipsoidParticleEmitter", "FlareLayer", "GUILayer", "GUIText", "GUITexture", "HingeJoint", "Light",
        "LineRenderer", "MeshCollider", "MeshFilter", "MeshRenderer", "NetworkView", "ParticleAnimator",
        "ParticleRenderer", "Rigidbody", "SkinnedMeshRenderer", "SphereCollider", "TrailRenderer",
    };

    static readonly Type[] Types = typeof(GameObject).Assembly.GetExportedTypes();
    static readonly Type[] ComponentTypes = Array.FindAll(Types, typeof(Component).IsAssignableFrom);

    static readonly Type[] GameTypes = Assembly.Load("halvane").GetExportedTypes();

    static readonly Type[] OddTypes =
    {
        typeof(Meddler.Abstract), typeof(Meddler.Generic<>), typeof(Meddler.Generic<int>), typeof(Meddler.Demanding),
        typeof(Meddler.Throwing), typeof(Meddler[]), typeof(Meddler).MakeByRefType(), typeof(int).MakePointerType(),
        typeof(void), typeof(IEnumerator), typeof(List<>).GetGenericArguments()[0], new TypeDelegator(typeof(Meddler)),
    };

    static readonly Type[] PlainTypes =
    {
        typeof(int), typeof(float), typeof(string), typeof(Vector3), typeof(IEnumerator),
    };

    readonly System.Random random;
    readonly List<object> kept = new List<object>();

    public RandomValues(int seed) => random = new System.Random(seed);

    public int Below(int limit) => random.Next(limit);

    public bool OneIn(int count) => Below(count) == 0;

    public T Pick<T>(IList<T> choices) where T : class => choices[random.Next(choices.Count)];

    public string ComponentName() => Pick(Components);

    public Type Class() =>
        OneIn(4) ? typeof(Meddler) : Pick(Pick(new[] { Types, ComponentTypes, ComponentTypes, GameTypes, OddTypes }));

    /// Not what a compiler would refuse, for the runtime asserts on that.
    public Type TypeArgument()
    {
        Type type = Class();
        bool isRefused =
            type == typeof(void) || type.HasElementType || type.ContainsGenericParameters || type is TypeDelegator;
        return isRefused ? TypeArgument() : type;
    }

    public void Keep(object value)
    {
        if (value is Object[] objects && objects.Length > 0)
            value = Pick(objects);
        if (value == null || value.GetType().Assembly == typeof(string).Assembly || value.GetType().IsValueType)
            return;
        List<object> alike = kept.FindAll(other => other.GetType() == value.GetType());
        if (alike.Count >= MostKeptOfAClass)
        {
            object forgotten = Pick(alike);
            kept.RemoveAt(kept.FindIndex(other => ReferenceEquals(other, forgotten)));
        }
        kept.Add(value);
    }

    /// A receiver. With a caller, it is likely to be the caller's object, one of its components or its parent.
    public object Find(Type type, Component caller)
    {
        if (type.IsValueType)
            return Make(type, caller);
        List<object> fitting = caller && !OneIn(3) ? Surroundings(caller).FindAll(type.IsInstanceOfType) : null;
        if (fitting == null || fitting.Count == 0)
            fitting = kept.FindAll(type.IsInstanceOfType);
        return fitting.Count > 0 ? Pick(fitting) : null;
    }

    public object Make(Type type, Component caller)
    {
        if (type.IsByRef)
            return Make(type.GetElementType(), caller);
        if (type.IsValueType)
            return MakeValue(type);
        if (OneIn(12))
            return null;
        if (type == typeof(object) && OneIn(3))
            return Make(Pick(PlainTypes), caller);
        if (type == typeof(string) && OneIn(500))
            return new string('y', Oversize);
        if (type == typeof(string))
            return OneIn(5) ? Name() : Pick(OneIn(3) ? Components : Texts);
        if (type == typeof(Type))
            return Class();
        if (type == typeof(IEnumerator))
            return Meddler.Linger(caller);
        if (type == typeof(LogCallback))
            return (LogCallback)((message, trace, kind) => RandomCalls.Meddle(caller, "log"));
        if (type == typeof(WindowFunction))
            return (WindowFunction)(id => RandomCalls.Meddle(caller, "window", withControls: true));
        return type.IsArray ? MakeArray(type.GetElementType(), caller) : Find(type, caller);
    }

    /// Of an object or of an animation clip.
    string Name()
    {
        var named = (Object)Find(OneIn(2) ? typeof(AnimationClip) : typeof(Object), null);
        return named ? named.name : null;
    }

    static List<object> Surroundings(Component caller)
    {
        var found = new List<object>(caller.GetComponents(typeof(Component))) { caller.gameObject, caller.gameObject };
        if (caller.transform && caller.transform.parent)
            found.Add(caller.transform.parent.gameObject);
        return found;
    }

    Array MakeArray(Type element, Component caller)
    {
        if (element.IsValueType && OneIn(30))
            return Array.CreateInstance(element, OneIn(2) ? Oversize : Oversize / 2);
        // Few lengths, so that the arrays of a mesh often go together.
        Array array = Array.CreateInstance(element, 3 * random.Next(3));
        for (int i = 0; i < array.Length; i++)
            array.SetValue(Make(element, caller), i);
        return array;
    }

    object MakeValue(Type type)
    {
        if (type == typeof(bool))
            return OneIn(2);
        if (type == typeof(float))
            return OneIn(6) ? OddFloats[random.Next(OddFloats.Length)] : (float)(random.NextDouble() * 12 - 2);
        int integer = OneIn(5) ? OddIntegers[random.Next(OddIntegers.Length)] : random.Next(6);
        if (type == typeof(int))
            return integer;
        if (type.IsEnum)
            return Enum.ToObject(type, integer);

        object value = Activator.CreateInstance(type);
        if (type.IsPrimitive)
            return value;
        const BindingFlags All = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic;
        foreach (FieldInfo field in type.GetFields(All))
            field.SetValue(value, Make(field.FieldType, null));
        return value;
    }
}
