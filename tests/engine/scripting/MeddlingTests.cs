using System;
using System.Collections;
using VexilEngine;

/// <summary>Scripts that change their object while the engine is going through it.</summary>
public class MeddlingTests : ScriptTest
{
    private const string Running = "Start FixedUpdate Update LateUpdate";

    public IEnumerator TheNextScriptGetsEachCallOnceWhateverTheFirstDoes()
    {
        Action<Meddler> leave = DestroyImmediate, destroyOwner = m => DestroyImmediate(m.gameObject);
        Action<GameObject> activate = o => o.active = true, deactivate = o => o.active = false;
        Case[] cases =
        {
            new Case("Awake", leave, activate, "Awake OnEnable " + Running) { startsInactive = true },
            new Case("OnDisable", leave, deactivate, "OnDisable"),
            new Case("OnDisable", destroyOwner, deactivate, "OnDisable OnDestroy"),
            new Case("OnDisable", m => DestroyImmediate(m.GetComponent<Recorder>()), deactivate, "OnDisable OnDestroy"),
            new Case("OnDisable", m => activate(m.gameObject), deactivate, Running),
            new Case("OnEnable", leave, o => { deactivate(o); activate(o); }, "OnDisable OnEnable " + Running),
            new Case("Update", leave, o => o.SendMessage("Update"), "Update " + Running),
        };
        yield return new WaitForEndOfFrame();
        foreach (Case test in cases)
        {
            var owner = new GameObject { active = !test.startsInactive };
            Meddler meddler = owner.AddComponent<Meddler>();
            owner.AddComponent<Recorder>();
            meddler.On(test.call, test.meddling);
            TakeNotes();

            test.cause(owner);
            yield return new WaitForEndOfFrame();
            Check.Equal(test.expected, TakeNotes(), "case " + Array.IndexOf(cases, test));
            DestroyImmediate(owner);
        }
    }

    public void AComponentMayTakeItsWholeObjectAlongAsItGoes()
    {
        GameObject owner = Spawn<Recorder>().gameObject;
        Meddler meddler = owner.AddComponent<Meddler>();
        meddler.On("OnDestroy", m => DestroyImmediate(owner));
        ExpectLog("DestroyImmediate should not be called on the same game object when destroying a MonoBehaviour");
        DestroyImmediate(meddler);
        Check.True(owner == null && meddler == null);
    }

    public void ABroadcastReachesTheSiblingOfAChildThatGoes()
    {
        Spawn<Meddler>(transform).On("Update", m => DestroyImmediate(m.gameObject));
        Spawn<Recorder>(transform);
        TakeNotes();
        gameObject.BroadcastMessage("Update");
        CheckNotes("Update");
    }

    public IEnumerator WhatIsDestroyedFromOnDisableGoesFirst()
    {
        Meddler first = Spawn<Meddler>(), second = Spawn<Meddler>();
        first.On("OnDisable", m => Destroy(second));
        second.On("OnDestroy", m => Note(first ? "second goes first" : "second goes last"));
        Destroy(first);
        yield return Frames(2);
        CheckNotes("second goes first");
    }

    public void ALogCallbackHearsAScriptFailWhileItsObjectIsStillThere()
    {
        Meddler child = Spawn<Meddler>(transform);
        child.On("OnDisable", m => throw new InvalidOperationException("from a child"));
        Overhear(() =>
        {
            Application.RegisterLogCallback((message, trace, type) =>
            {
                Note(child != null);
                Debug.Log("This is not for the callback.");
                DestroyImmediate(child.gameObject);
            });
            DestroyImmediate(child.gameObject);
        });
        CheckNotes("True");
    }

    public void ALogCallbackHearsAllThatWasLoggedBeforeItsSuccessorCame()
    {
        LogCallback second = (message, trace, type) => Note("second");
        LogCallback first = (message, trace, type) =>
        {
            Note("first");
            Application.RegisterLogCallback(null);
        };
        var owner = new GameObject();
        owner.AddComponent<Strider>();
        owner.AddComponent<Meddler>().On("Stride", m => Application.RegisterLogCallback(second));
        Overhear(() =>
        {
            Application.RegisterLogCallback(first);
            owner.SendMessage("Stride");
            Debug.Log("for the second");
        });
        CheckNotes("first second");
    }

    public IEnumerator ACloneIsWholeWhateverAConstructorDoesToTheOriginal()
    {
        var ways = new Action<GameObject>[]
        {
            DestroyImmediate,
            original => original.AddComponent<Recorder>(),
            original => new GameObject().transform.parent = original.transform,
        };
        foreach (Action<GameObject> meddling in ways)
        {
            GameObject original = Spawn<Hasty>().gameObject;
            Hasty.onConstruction = () => meddling(original);
            var clone = (GameObject)Instantiate(original);
            Hasty.onConstruction = null;
            Check.Equal(2, clone.GetComponents<Component>().Length, "components");
            Check.Equal(0, clone.transform.childCount, "children");
            yield return null;
            Check.Equal(meddling == ways[0], original == null, "the original is gone");
        }
    }

    public IEnumerator EndlessRecursionThroughTheEngineIsCutOff()
    {
        var ways = new Action<Meddler>[]
        {
            m => m.Always("Update", self => self.gameObject.SendMessage("Update")).gameObject.SendMessage("Update"),
            m => m.Always("OnEnable", Toggle).gameObject.SendMessage("OnEnable"),
            m => m.StartCoroutine(StartAnother(m)),
            m => m.gameObject.AddComponent<Multiplier>(),
        };
        foreach (Action<Meddler> recurse in ways)
        {
            Meddler meddler = Spawn<Meddler>();
            Check.True(Overhear(() => recurse(meddler)).Contains("Is there an endless recursion?"), "a report");
            meddler.On("", null);
            yield return null;
        }
    }

    public IEnumerator EndlessRecursionEndsInAnExceptionWhateverItDoesOnItsWay()
    {
        // Two scripts in each frame, one right after the other.
        for (int i = 0; i < 2; i++)
            Spawn<Meddler>().Always("Update", m => Check.Throws<StackOverflowException>(() => Box(0)));
        foreach (Action recurse in new Action[] { () => Descend(transform), () => Box(0), () => Join(0) })
        {
            Check.Throws<StackOverflowException>(recurse);
            yield return null;
        }
    }

    private static float Descend(Transform place) => place.position.x + Descend(place);

    private static object Box(object depth) => Box((int)depth + 1);

    private static string Join(int depth) => depth + Join(depth + 1);

    private static void Toggle(Behaviour behaviour)
    {
        behaviour.enabled = false;
        behaviour.enabled = true;
    }

    private static IEnumerator StartAnother(MonoBehaviour owner)
    {
        owner.StartCoroutine(StartAnother(owner));
        yield break;
    }

    private class Case
    {
        public readonly string call, expected;
        public readonly Action<Meddler> meddling;
        public readonly Action<GameObject> cause;
        public bool startsInactive;

        public Case(string call, Action<Meddler> meddling, Action<GameObject> cause, string expected)
        {
            this.call = call;
            this.meddling = meddling;
            this.cause = cause;
            this.expected = expected;
        }
    }

    private class Hasty : MonoBehaviour
    {
        public static Action onConstruction;

        private Hasty() => onConstruction?.Invoke();
    }

    private class Multiplier : MonoBehaviour
    {
        private void Awake() => Instantiate(gameObject);
    }

    private class Meddler : MonoBehaviour
    {
        private string call;
        private Action<Meddler> action;

        /// <summary>Acts in the next call of that name.</summary>
        public void On(string name, Action<Meddler> once) => Always(name, self => { call = null; once(self); });

        public Meddler Always(string name, Action<Meddler> each)
        {
            call = name;
            action = each;
            return this;
        }

        private void Awake() => Visit("Awake");

        private void OnEnable() => Visit("OnEnable");

        private void Update() => Visit("Update");

        private void Stride() => Visit("Stride");

        private void OnDisable() => Visit("OnDisable");

        private void OnDestroy() => Visit("OnDestroy");

        private void Visit(string name)
        {
            if (name == call)
                action(this);
        }
    }
}

/// <summary>The engine logs an error when it is to stride without a length.</summary>
public class Strider : MonoBehaviour
{
    private void Stride(int length) { }
}

public class Rabbit : MonoBehaviour
{
    private void OnEnable()
    {
        for (int young = 0; young < 3; young++)
            ((GameObject)Instantiate(gameObject)).transform.parent = transform;
    }
}

/// <summary>Holds a copy of itself, and fails on the way back.</summary>
public class Doll : MonoBehaviour
{
    private void OnEnable()
    {
        ((GameObject)Instantiate(gameObject)).transform.parent = transform;
        throw new InvalidOperationException("no way to open this one");
    }
}
