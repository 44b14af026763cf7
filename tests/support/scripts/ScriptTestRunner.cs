using System;
using System.Collections;
using System.Collections.Generic;
using System.Reflection;
using System.Text;
using VexilEngine;

/// <summary>
/// Runs one <see cref="ScriptTest"/> at a time for the native test program. It survives level loads.
/// </summary>
internal sealed class ScriptTestRunner : MonoBehaviour
{
    private static ScriptTestRunner current;

    private readonly List<string> expectedLog = new List<string>();
    private readonly StringBuilder failures = new StringBuilder();
    private ScriptTest test;
    private MethodInfo method;
    private int framesLeft;
    private bool finished;

    public static void ExpectLog(string fragment)
    {
        lock (current.expectedLog)
            current.expectedLog.Add(fragment);
    }

    public static string Overhear(Action action)
    {
        var heard = new StringBuilder();
        Application.RegisterLogCallback((message, stackTrace, type) => heard.Append($"{type} {message}|"));
        action();
        Application.RegisterLogCallbackThreaded(current.OnLog);
        return heard.ToString();
    }

    /// <summary>"Class Method" for every test in the assembly.</summary>
    private static string[] ListTests(string assembly)
    {
        var names = new List<string>();
        foreach (Type type in Assembly.Load(assembly).GetTypes())
        {
            if (type.IsAbstract || !type.IsSubclassOf(typeof(ScriptTest)))
                continue;
            const BindingFlags Tests = BindingFlags.Public | BindingFlags.Instance | BindingFlags.DeclaredOnly;
            foreach (MethodInfo candidate in type.GetMethods(Tests))
                names.Add(type.FullName + " " + candidate.Name);
        }
        return names.ToArray();
    }

    private static void Begin(string assembly, string className, string methodName)
    {
        Type type = Assembly.Load(assembly).GetType(className);
        ScriptTest.TakeNotes();
        current = new GameObject("Test runner").AddComponent<ScriptTestRunner>();
        Application.RegisterLogCallbackThreaded(current.OnLog);
        current.test = (ScriptTest)new GameObject(className).AddComponent(type);
        current.method = type.GetMethod(methodName);
        current.framesLeft = current.test.FrameLimit;
        DontDestroyOnLoad(current.gameObject);
        DontDestroyOnLoad(current.test.gameObject);
    }

    private static bool IsOverAfterFrame()
    {
        if (--current.framesLeft < 0)
            current.failures.AppendLine("The test did not finish.");
        return current.finished || current.failures.Length > 0;
    }

    /// <summary>What went wrong; empty if the test passed.</summary>
    private static string End()
    {
        Application.RegisterLogCallbackThreaded(null);
        if (current.failures.Length == 0 && current.expectedLog.Count > 0)
            return "Never logged: " + current.expectedLog[0];
        return current.failures.ToString();
    }

    private void Update()
    {
        enabled = false;
        StartCoroutine(Run());
    }

    private IEnumerator Run()
    {
        if (method.Invoke(test, null) is IEnumerator steps)
        {
            while (steps.MoveNext())
                yield return steps.Current;
        }
        finished = true;
    }

    // Any thread may log.
    private void OnLog(string message, string stackTrace, LogType type)
    {
        lock (expectedLog)
        {
            int expected = expectedLog.FindIndex(message.Contains);
            if (expected >= 0)
                expectedLog.RemoveAt(expected);
            else if (type != LogType.Log)
                failures.AppendLine(message).Append(stackTrace);
        }
    }
}
