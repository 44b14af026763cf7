using System;
using System.Collections;
using System.Collections.Generic;
using VexilEngine;

public class CoroutineTests : ScriptTest
{
    private int shots;
    private float lastShot;

    public IEnumerator EachWaitEndsAtItsPlaceInTheFrame()
    {
        yield return new WaitForEndOfFrame();
        Spawn<Recorder>();
        TakeNotes();
        StartCoroutine(Wait(new WaitForEndOfFrame(), "end"));
        StartCoroutine(Wait(null, "null"));
        StartCoroutine(Wait(new WaitForSeconds(0), "zero"));
        StartCoroutine(Wait(42, "other"));
        StartCoroutine(Wait(new WaitForFixedUpdate(), "fixed"));
        yield return new WaitForEndOfFrame();
        CheckNotes("Start FixedUpdate fixed Update null zero other LateUpdate end");
    }

    public IEnumerator WaitForSecondsFollowsGameTime()
    {
        yield return Frames(2);
        Time.timeScale = 0.5f;
        int start = Time.frameCount;
        float onTheWall = Time.realtimeSinceStartup;
        yield return new WaitForSeconds(1.995f);
        Check.Equal(200, Time.frameCount - start);
        Check.Near(4, Time.realtimeSinceStartup - onTheWall, 0.001f);
    }

    public IEnumerator AWaiterResumesAtOnceWhenTheOtherEnds()
    {
        Check.True(StartCoroutine(new ArrayList().GetEnumerator()) == null, "no handle for an empty routine");

        Coroutine inner = StartCoroutine(new List<object> { null, null }.GetEnumerator());
        int start = Time.frameCount;
        GC.Collect();
        yield return inner;
        yield return inner;
        Check.Equal(2, Time.frameCount - start);
    }

    // As in the search of a large maze, which waits in each cell for the next.
    public IEnumerator AChainOfWaitersResumesOrStopsHoweverLongItIs()
    {
        const int Length = 100000;
        foreach (bool isStopped in new[] { false, true })
        {
            Dog owner = Spawn<Dog>();
            int ended = 0;
            Coroutine last = owner.StartCoroutine(EndWith(() => { }));
            for (int i = 0; i < Length; i++)
                last = owner.StartCoroutine(EndWith(() => ended++, last));
            if (isStopped)
                owner.StopAllCoroutines();
            yield return Frames(2);
            Check.Equal(isStopped ? 0 : Length, ended);
        }
    }

    public IEnumerator OnlyOneMayWaitForACoroutine()
    {
        Coroutine inner = Frames(1);
        ExpectLog("Another coroutine is already waiting for this coroutine!");
        StartCoroutine(Wait(inner, "first"));
        StartCoroutine(Wait(inner, "second"));
        yield return Frames(3);
        CheckNotes("first");
    }

    public IEnumerator StoppingByNameSparesOtherCoroutines()
    {
        StartCoroutine("Tick", "named");
        StartCoroutine("Tick", "twin");
        StartCoroutine(Tick("plain"));
        StopCoroutine("Tick");
        yield return null;
        CheckNotes("plain");
    }

    public IEnumerator StoppingByNameIncludesTheCallerAndThoseThatWait()
    {
        StartCoroutine("WaitFor", Frames(3));
        StartCoroutine(Wait(StartCoroutine("WaitFor", new WaitForSeconds(0f)), "orphan"));
        StopCoroutine("WaitFor");

        // One that sees the player at once, and one that does so later.
        StartCoroutine("Patrol", 0);
        yield return Frames(2);
        StartCoroutine("Patrol", 2);
        yield return Frames(4);
        CheckNotes("chase patrol patrol chase");
    }

    public IEnumerator StoppingAllIncludesTheCaller()
    {
        Dog owner = Spawn<Dog>();
        owner.StartCoroutine(Wait(Frames(2), "waiter"));
        owner.StartCoroutine(StopAllOf(owner));
        yield return Frames(3);
        CheckNotes("");
    }

    public IEnumerator ThousandsAreStoppedWithoutDelay()
    {
        Dog owner = Spawn<Dog>();
        for (int i = 0; i < 30000; i++)
            owner.StartCoroutine(Wait(i % 3 == 0 ? null : new WaitForSeconds(40000 - i), "late"));
        for (int i = 0; i < 20000; i++)
            StartCoroutine("WaitFor", Frames(2));
        DateTime start = DateTime.Now;
        owner.StopAllCoroutines();
        StopCoroutine("WaitFor");
        // Some 20 ms; one search for each took many seconds.
        Check.True((DateTime.Now - start).TotalSeconds < 2, "a quick end");
        yield return Frames(2);
        CheckNotes("");
    }

    public IEnumerator OneThatStopsItsOwnerAndEndsStillResumesItsWaiter()
    {
        Action<Dog>[] lastWords = { d => d.StopAllCoroutines(), d => d.gameObject.active = false, DestroyImmediate };
        foreach (Action<Dog> last in lastWords)
        {
            Dog owner = Spawn<Dog>();
            StartCoroutine(Wait(owner.StartCoroutine(EndWith(() => last(owner))), "resumed"));
            yield return Frames(2);
            CheckNotes("resumed");
        }
    }

    public IEnumerator DeactivationStopsCoroutinesButDisablingDoesNot()
    {
        Dog owner = Spawn<Dog>();
        owner.StartCoroutine(Wait(owner.StartCoroutine(Tick("tick")), "waiter"));
        owner.enabled = false;
        yield return null;
        CheckNotes("tick");

        owner.gameObject.active = false;
        ExpectLog("Coroutine couldn't be started because the the game object 'Dog' is inactive!");
        Check.True(owner.StartCoroutine(Tick("late")) == null);
        Typist typist = Spawn<Typist>();
        typist.gameObject.active = false;
        ExpectLog("Coroutine 'AwaitKeyboard' couldn't be started because the the game object 'Typist' is inactive!");
        Check.True(typist.StartCoroutine("AwaitKeyboard") == null);
        owner.gameObject.active = true;
        yield return Frames(2);
        CheckNotes("");
    }

    public IEnumerator AFailureEndsOnlyItsOwnCoroutineAndWhoWaitsForIt()
    {
        ExpectLog("Coroutine 'Nothing' couldn't be started!");
        StartCoroutine("Nothing");
        Check.Throws<NullReferenceException>(() => StartCoroutine((IEnumerator)null));

        ExpectLog("NullReferenceException");
        StartCoroutine(Wait(StartCoroutine(Tick(null)), "waiter"));
        StartCoroutine(Tick("tick"));
        yield return Frames(2);
        CheckNotes("tick tick");
    }

    public IEnumerator HandlesMayBeCollectedBeforeOrAfterTheEnd()
    {
        for (int round = 0; round < 3; round++)
        {
            for (int i = 0; i < 100; i++)
                Frames(1 + i % 2);
            GC.Collect();
            GC.WaitForPendingFinalizers();
            yield return null;
        }
    }

    public IEnumerator InvocationsRepeatUntilCancelled()
    {
        Check.Throws<VexilException>(() => InvokeRepeating("Often", 0f, 0.000001f));
        InvokeRepeating("Once", 0.05f, 0f);
        InvokeRepeating("Often", 0.11f, 0.1f);
        InvokeRepeating("Slowly", 0.07f, 0f);
        InvokeRepeating("Missing", 0f, 0f);
        CoroutineTests inactive = Spawn<CoroutineTests>();
        inactive.InvokeRepeating("Slowly", 0f, 0f);
        inactive.InvokeRepeating("Once", 0f, 0f);
        inactive.enabled = inactive.gameObject.active = false;
        InvokeRepeating("CancelItself", 0f, 0.01f);
        yield return new WaitForSeconds(0.35f);
        CancelInvoke("Often");
        yield return new WaitForSeconds(0.3f);
        CheckNotes("once cancelled once slowly often often often");
    }

    public IEnumerator ARepetitionThatBeginsAtOnceKeepsItsRate()
    {
        InvokeRepeating("Often", 0f, 0.1f);
        yield return new WaitForSeconds(0.35f);
        CancelInvoke("Often");
        CheckNotes("often often often often");
    }

    public IEnumerator WhatRepeatsFasterThanTheFramesComesOneByOne()
    {
        Time.timeScale = 4f;
        InvokeRepeating("Shoot", 0f, 0.02f);
        yield return new WaitForSeconds(0.5f);
        Check.True(shots > 20);
        CheckNotes("");
    }

    private IEnumerator Slowly() => Wait(null, "slowly");

    private static IEnumerator Wait(object instruction, string note)
    {
        yield return instruction;
        Note(note);
    }

    private IEnumerator Tick(string note)
    {
        while (true)
        {
            yield return null;
            Note(note.ToString());
        }
    }

    // A typed enumerator makes a coroutine, too.
    private IEnumerator<WaitForSeconds> Patrol(int framesUnseen)
    {
        for (int frame = 0; ; frame++)
        {
            if (frame >= framesUnseen)
            {
                StopCoroutine("Patrol");
                StartCoroutine(Wait(null, "chase"));
            }
            else
            {
                Note("patrol");
            }
            yield return null;
        }
    }

    private IEnumerator WaitFor(object instruction) => Wait(instruction, "waited");

    private static IEnumerator StopAllOf(MonoBehaviour owner)
    {
        yield return null;
        owner.StopAllCoroutines();
        yield return null;
        Note("too late");
    }

    private static IEnumerator EndWith(Action last, Coroutine after = null)
    {
        yield return after;
        last();
    }

    private void CancelItself()
    {
        CancelInvoke("CancelItself");
        Note("cancelled");
    }

    private void Once() => Note("once");

    private void Often() => Note("often");

    private void Shoot()
    {
        if (shots++ > 0 && Time.time == lastShot)
            Note("two at once");
        lastShot = Time.time;
    }
}

public class Typist : MonoBehaviour
{
    private void Ask() => StartCoroutine("AwaitKeyboard");

    private void GiveUp() => StopCoroutine("AwaitKeyboard");

    private IEnumerator AwaitKeyboard()
    {
        yield return iPhoneKeyboard.Open("", iPhoneKeyboardType.Default, false, false, false);
        ScriptTest.Note("closed");
    }
}
