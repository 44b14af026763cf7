using System;
using System.Collections;
using System.Collections.Generic;
using System.Globalization;
using System.Threading;
using VexilEngine;

/// <summary>
/// The base of tests that run on the engine. Each public method of a subclass is a test. It is called during the
/// first frame's Update of a new engine, on a component of a new game object; if it returns an IEnumerator it goes
/// on as a coroutine. It fails if it throws, or if anything logs an error or warning that it did not expect.
/// </summary>
public abstract class ScriptTest : MonoBehaviour
{
    /// <summary>What scripts have noted in this test; see <see cref="Note"/>.</summary>
    private static readonly List<string> notes = new List<string>();

    /// <summary>The test fails if it is still running after this many frames.</summary>
    protected internal virtual int FrameLimit => 10000;

    /// <summary>Lets any script record that something happened, for <see cref="CheckNotes"/>.</summary>
    public static void Note(object what) => notes.Add(what.ToString());

    /// <summary>Checks the notes since the last check, given in order with spaces between them.</summary>
    protected static void CheckNotes(string expected) => Check.Equal(expected, TakeNotes());

    /// <summary>From now on one log entry that contains the text is allowed, and required.</summary>
    protected static void ExpectLog(string fragment) => ScriptTestRunner.ExpectLog(fragment);

    /// <summary>What the action logs, as "type message|" for each entry. None of it fails the test.</summary>
    protected static string Overhear(Action action) => ScriptTestRunner.Overhear(action);

    /// <summary>Runs the action as on a system with the settings of that country.</summary>
    protected static void InCulture(string name, Action action)
    {
        CultureInfo usual = Thread.CurrentThread.CurrentCulture;
        Thread.CurrentThread.CurrentCulture = new CultureInfo(name);
        try
        {
            action();
        }
        finally
        {
            Thread.CurrentThread.CurrentCulture = usual;
        }
    }

    /// <summary>A script or other component on a new game object.</summary>
    protected static T Spawn<T>(Transform parent = null) where T : Component
    {
        var owner = new GameObject(typeof(T).Name);
        owner.transform.parent = parent;
        return owner.GetComponent<T>() ?? owner.AddComponent<T>();
    }

    /// <summary>Yield it to wait for a number of frames.</summary>
    protected Coroutine Frames(int count) => StartCoroutine(CountFrames(count));

    /// <summary>The notes since they were last taken or checked.</summary>
    public static string TakeNotes()
    {
        string text = string.Join(" ", notes.ToArray());
        notes.Clear();
        return text;
    }

    private static IEnumerator CountFrames(int count)
    {
        for (int frame = 0; frame < count; frame++)
            yield return null;
    }
}
