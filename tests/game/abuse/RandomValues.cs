using System;
using System.Collections;
using System.Collections.Generic;
using System.Reflection;
using VexilEngine;

/// Arguments of any type: ordinary ones, extreme ones, null, and objects met before, whether they still live or not.
public sealed class RandomValues
{
    const int MostKeptOfAClass = 8;

    static readonly int[] OddIntegers = { -1, 31, 32, 255, 65536, 100000000, int.MaxValue, int.MinValue };

    static readonly float[] OddFloats =
    {
        0, -1, 1e-30f, 1e9f, 3e38f, -3e38f, float.NaN, float.PositiveInfinity, float.NegativeInfinity,
    };

    static readonly string[] Texts =
    {
        "", "Victim", "Meddle", "Linger", "Update", "Player", "_Color", "_MainTex", "..", "/", "%s%n", "a\0b", "\ud800",
        "two\nlines", new string('x', 5000),
    };

    static readonly string[] Components =
    {
        "Animation", "AudioSource", "AudioListener", "AudioEchoFilter", "AudioReverbZone", "BoxCollider", "Camera",
        "CapsuleCollider", "CharacterController", "ConstantForce", "EllipsoidParticleEmitter", "FlareLayer", "GUILayer",
        "GUIText", "GUITexture", "Halo", "HingeJoint", "LensFlare", "Light", "LineRenderer", "MeshCollider", "MeshFilter",
        "MeshParticleEmitter", "MeshRenderer", "ParticleAnimator", "ParticleRenderer", "Rigidbody", "Rigidbody",
        "SkinnedMeshRenderer", "Skybox", "SphereCollider", "TextMesh", "TrailRenderer", "WorldParticleCollider",
    };

    static readonly Type[] Types = typeof(GameObject).Assembly.GetExportedTypes();

    readonly System.Random random;
    readonly List<object> kept = new List<object>();

    public RandomValues(int seed) => random = new System.Random(seed);

    public bool OneIn(int count) => random.Next(count) == 0;

    public T Pick<T>(IList<T> choices) where T : class => choices[random.Next(choices.Count)];

    public string ComponentName() => Pick(Components);

    public void Keep(object value)
    {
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
        if (type == typeof(string))
            return Pick(OneIn(3) ? Components : Texts);
        if (type == typeof(Type))
            return OneIn(2) ? typeof(Meddler) : Pick(Types);
        if (type == typeof(IEnumerator))
            return Meddler.Linger(caller);
        if (type == typeof(LogCallback))
            return (LogCallback)((message, trace, kind) => RandomCalls.Meddle(caller));
        if (type == typeof(WindowFunction))
            return (WindowFunction)(id => RandomCalls.Meddle(caller, withControls: true));
        return type.IsArray ? MakeArray(type.GetElementType(), caller) : Find(type, caller);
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
        foreach (FieldInfo field in type.GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic))
            field.SetValue(value, Make(field.FieldType, null));
        return value;
    }
}
