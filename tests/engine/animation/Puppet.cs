using System;
using System.Collections;
using VexilEngine;

/// <summary>Has fields for curves to drive, and a handler for every kind of event.</summary>
public class Puppet : MonoBehaviour
{
    public float glow;
    public Vector3 aim;
    public bool isLit;
    public int count;
    public AnimationCurve curve;
    public AnimationClip clip;

    public string Describe() => FormattableString.Invariant($"{glow} {aim.z} {isLit} {count}");

    private void OnNothing() => ScriptTest.Note("nothing");
    private void OnInt(int value) => ScriptTest.Note(value);
    private void OnFloat(float value) => ScriptTest.Note(value * 2);
    private void OnText(string value) => ScriptTest.Note(value);
    private void OnMode(WrapMode value) => ScriptTest.Note(value);
    private void OnClip(AnimationClip value) => ScriptTest.Note((clip = value).name);
    private void OnWrongClass(Material value) => ScriptTest.Note(value == null ? "null" : "material");
    private void OnEvent(AnimationEvent value) => ScriptTest.Note(value.GetType().Name);
    private void OnDouble(double value) => ScriptTest.Note("double");
    private void OnThrow() => throw new InvalidOperationException("stage fright");

    private IEnumerator OnWait()
    {
        yield return null;
        ScriptTest.Note("waited");
    }
}

/// <summary>Tells how many threads were made, which happens when its fields are described.</summary>
public class Marionette : MonoBehaviour
{
    [Serializable]
    public class Thread
    {
        public static int made;

        public Thread() => made++;
    }

    public float glow;
    public Thread[] threads;

    public string Describe() => FormattableString.Invariant($"{glow} {Thread.made}");
}

/// <summary>Takes its whole hierarchy with it when it is switched off.</summary>
public class Fragile : MonoBehaviour
{
    private bool isBroken;

    private void OnDisable()
    {
        if (isBroken)
            return;
        isBroken = true;
        DestroyImmediate(transform.root.gameObject);
    }
}
