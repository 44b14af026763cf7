using System;
using System.Collections;
using System.Collections.Generic;
using System.Reflection;
using System.Runtime.Serialization;
using System.Threading;
using System.Threading.Tasks;
using VexilEngine;

public class ThreadTests : ScriptTest
{
    private static int failures;

    /// <summary>Any of these ended the process.</summary>
    public IEnumerator AnExceptionOffTheMainThreadEndsOnlyWhatThrewIt()
    {
        failures = 0;
        ThreadPool.QueueUserWorkItem(state => Fail());
        using (new Timer(state => Fail(), null, 1, Timeout.Infinite))
        {
            LeaveGarbage();
            for (int tries = 0; tries < 1000 && failures < 3; tries++)
            {
                GC.Collect();
                Thread.Sleep(5);
                yield return null;
            }
        }
        Check.Equal(3, failures);
    }

    public void WhatThreadsTasksAndAsyncMethodsThrowIsLoggedUnlessSomeoneCatchesIt()
    {
        var log = new List<string>();
        Overhear(() =>
        {
            Application.RegisterLogCallbackThreaded((message, stackTrace, type) =>
            {
                lock (log)
                    log.Add(message);
            });
            ThrowLater("alone");
            CallThrowLater("called");
            LeaveTask();
            new Thread(() => throw new Exception("thread")).Start();
            TouchSceneLater();
            for (int tries = 0; tries < 1000 && log.Count < 5; tries++)
            {
                GC.Collect();
                Thread.Sleep(5);
            }
        });
        log.Sort();
        string[] expected =
        {
            "Exception: alone", "Exception: called", "Exception: left", "Exception: thread",
            "VexilException: GameObject.CreateGameObject can only be used on the main thread.",
        };
        Check.Equal(string.Join("\n", expected), string.Join("\n", log));
    }

    /// <summary>After its first wait, an async method goes on in the thread pool.</summary>
    public void OnlyTheMainThreadReachesTheScene()
    {
        string refusal = CallLater(() => new GameObject("stray")).Result;
        Check.Equal("GameObject.CreateGameObject can only be used on the main thread.", refusal);
        Check.True(GameObject.Find("stray") == null);
        Check.Equal("", CallLater(() => Debug.Log(Vector3.Slerp(Vector3.up, Vector3.right, Time.time))).Result);
    }

    public void EveryFinalizerMayCallTheEngineFromItsThread()
    {
        const BindingFlags Own = BindingFlags.NonPublic | BindingFlags.Instance | BindingFlags.DeclaredOnly;
        int count = 0;
        foreach (Type type in typeof(Coroutine).Assembly.GetTypes())
        {
            MethodInfo finalizer = type.GetMethod("Finalize", Own);
            if (finalizer == null)
                continue;
            object unused = FormatterServices.GetUninitializedObject(type);
            var run = (Action)Delegate.CreateDelegate(typeof(Action), unused, finalizer);
            Check.Equal("", CallLater(run).Result, type.Name);
            count++;
        }
        Check.True(count > 4, "finalizers");
    }

    public IEnumerator AbortingTheMainThreadEndsOnlyTheCall()
    {
        ExpectLog("ThreadAbortException");
        gameObject.SendMessage("AbortThread");
        CheckNotAborting();
        ExpectLog("ThreadAbortException");
        StartCoroutine(AbortLater());
        yield return Frames(3);
        CheckNotAborting();
        ExpectLog("ThreadAbortException");
        Spawn<Aborter>();
        yield return Frames(2);
        CheckNotAborting();
    }

    private static void CheckNotAborting() =>
        Check.Equal(ThreadState.Running, Thread.CurrentThread.ThreadState & ThreadState.AbortRequested, "the state");

    private static void Fail()
    {
        Interlocked.Increment(ref failures);
        throw new Exception("off the main thread");
    }

    private static async void ThrowLater(string message)
    {
        await Task.Delay(1);
        throw new Exception(message);
    }

    private static async void CallThrowLater(string message)
    {
        await Task.Yield();
        ThrowLater(message);
    }

    private static void LeaveTask() => Task.Run(() => throw new Exception("left"));

    private static async void TouchSceneLater()
    {
        await Task.Delay(1);
        new GameObject("stray");
    }

    private static async Task<string> CallLater(Action call)
    {
        await Task.Yield();
        try
        {
            call();
            return "";
        }
        catch (VexilException refusal)
        {
            return refusal.Message;
        }
    }

    private static void LeaveGarbage() => new Explosive();

    private static IEnumerator AbortLater()
    {
        yield return null;
        Thread.CurrentThread.Abort();
    }

    private void AbortThread() => Thread.CurrentThread.Abort();

    private class Aborter : MonoBehaviour
    {
        private void Update()
        {
            enabled = false;
            Thread.CurrentThread.Abort();
        }
    }

    private class Explosive
    {
        ~Explosive() => Fail();
    }
}

/// <summary>A thread of a script's that asks for the time again and again.</summary>
public static class Clock
{
    private static volatile bool hasAsked, mayEnd;
    private static Thread thread;

    private static void Start()
    {
        thread = new Thread(() =>
        {
            while (!mayEnd)
                hasAsked = Time.time + Time.deltaTime + Time.frameCount + Time.realtimeSinceStartup >= 0;
        });
        thread.Start();
        WaitForAnswer();
    }

    private static bool WaitForAnswer()
    {
        hasAsked = false;
        while (!hasAsked && thread.IsAlive)
            Thread.Yield();
        return hasAsked;
    }

    private static bool End()
    {
        bool wasAnswered = WaitForAnswer();
        mayEnd = true;
        thread.Join();
        return wasAnswered;
    }
}
