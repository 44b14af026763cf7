using System;
using System.Collections;
using System.Collections.Generic;
using VexilEngine;

/// <summary>Runs on the player, with the levels that LevelTest.cpp writes.</summary>
public class LevelTests : ScriptTest
{
    public IEnumerator ALoadedScriptRunsItsWholeLife()
    {
        yield return new WaitForEndOfFrame();
        Application.LoadLevel(0);
        Application.LoadLevel("Recorded");  // The last one stays.
        yield return new WaitForEndOfFrame();
        CheckNotes("Awake OnEnable Start FixedUpdate Update LateUpdate");
        Check.Equal("Recorded", Application.loadedLevelName);

        Application.LoadLevel(0);
        yield return null;
        CheckNotes("OnDisable OnDestroy");
    }

    public IEnumerator WhatScriptsMakeOrLoadAtTheirEndStaysOutOfTheLevelThatWasChosen()
    {
        Spawn<Hero>();
        Application.LoadLevel("Recorded");
        yield return Frames(2);
        Check.Equal("Recorded", Application.loadedLevelName);
        Check.True(GameObject.Find("debris") == null);
        DestroyImmediate(Spawn<Hero>());
        yield return null;
        Check.Equal("Empty", Application.loadedLevelName);
    }

    public IEnumerator ALevelMayBeAddedTwiceWithinAFrame()
    {
        Application.backgroundLoadingPriority = LoadingPriority.High;
        Application.LoadLevelAdditive("Recorded");
        Application.LoadLevelAdditive(1);
        yield return null;
        Check.True(TakeNotes().StartsWith("Awake OnEnable Awake OnEnable"));
        Check.Equal("0 High", $"{Application.loadedLevel} {Application.backgroundLoadingPriority}");
    }

    public IEnumerator CollectionsDuringAThreadedLoadLeaveEveryReferenceIntact()
    {
        StartCoroutine(CollectEveryFrame());
        AsyncOperation load = Application.LoadLevelAdditiveAsync("Ring");
        Check.True(Application.isLoadingLevel);
        yield return load;
        yield return load;

        var first = GameObject.Find("0").GetComponent<Link>();
        Link link = first;
        for (int i = 0; i < Link.Count; i++, link = link.next)
        {
            Check.Equal("link " + i, link.label);
            Check.True(ReferenceEquals(link.owner, GameObject.Find(i.ToString())), "one wrapper for " + i);
            Check.True(ReferenceEquals(link.settings, first.settings));
        }
        Check.True(link == first && first.settings.name == "shared");
        CheckNotes("OnEnable Awake");
    }

    public IEnumerator AConstructorCannotTouchTheSceneThatIsBeingRead()
    {
        ExpectLog("GameObject.CreateGameObject cannot be used in the constructor or a field initializer of a script");
        ExpectLog("Object.name cannot be used in the constructor or a field initializer of a script");
        Application.LoadLevel("Eager");
        yield return null;
        Check.True(GameObject.Find("Builder").GetComponent<Builder>().volume == 7, "an asset loaded on the way");
        Check.True(GameObject.Find("SelfAware").GetComponent<SelfAware>() != null);
        Check.True(GameObject.Find("own") == null);
    }

    public void TheLogCallbackMayUseTheSceneWhateverAConstructorLogs()
    {
        Overhear(() =>
        {
            Application.RegisterLogCallback((message, trace, type) => Note(new GameObject(message).name));
            Resources.Load("settings/shared");
        });
        Check.True(TakeNotes().Contains("settings"));
    }

    public IEnumerator WhatIsNullStaysNullInCopiesAndInWhatALevelChangeLeaves()
    {
        Satchel original = Spawn<Satchel>();
        original.pockets[1] = new Letter { size = 5 };
        original.prices = null;
        DontDestroyOnLoad(original.gameObject);
        Application.LoadLevel(0);
        yield return null;
        foreach (Satchel satchel in new[] { (Satchel)Instantiate(original), original })
        {
            Check.True(satchel.pockets[0] == null && satchel.pockets[1].size == 5 && satchel.labels[0] == null);
            Check.True(satchel.spare == null && satchel.prices == null && satchel.owner == null && satchel.sway == null);
            Check.True(satchel.errands == null, "a list that is not stored");
        }
    }

    public IEnumerator AssetsStayWhileAScriptHoldsThem()
    {
        Check.True(Resources.Load("Settings/Shared", typeof(Mesh)) == null);
        Check.True(Resources.Load("Settings/Shared", typeof(TextAsset)) != null, "the second asset of that path");
        var held = (Settings)Resources.Load("Settings/SHARED");
        held.volume = 7;
        yield return Resources.UnloadUnusedAssets();
        Check.Equal(7, ((Settings)Resources.Load("settings/shared")).volume);

        ExpectLog("Settings must be instantiated using the ScriptableObject.CreateInstance method instead of new");
        Check.True(new Settings { name = "made" }.name == "made");
    }

    public IEnumerator TheScriptsOfAPrefabThatAScriptHoldsGoOnKnowingEachOther()
    {
        var pairs = (GameObject)Resources.Load("pairs");
        yield return Resources.UnloadUnusedAssets();
        Link[] links = pairs.GetComponents<Link>();
        Check.True(Resources.Load("pairs", typeof(Link)) == links[0]);
        for (int i = 0; i < Link.Count; i += 2)
            Check.True(links[i].next != null && links[i].next == links[i + 1], "pair " + i);
    }

    public IEnumerator OneCoroutineMayWaitForALoadAndOutlivesItOnAKeptObject()
    {
        Dog kept = Spawn<Dog>();
        DontDestroyOnLoad(kept.gameObject);
        AsyncOperation load = Application.LoadLevelAsync("Recorded");
        Coroutine first = kept.StartCoroutine(NoteLevelAfter(load));
        ExpectLog("An asynchronous operation can only be yielded once.");
        Check.True(kept.StartCoroutine(NoteLevelAfter(load)) != null, "the second goes on after a frame");
        yield return first;
        Check.True(TakeNotes().EndsWith("Recorded"));
    }

    public IEnumerator WhoWaitsForALevelFindsItsScriptsAwake()
    {
        AsyncOperation load = Application.LoadLevelAdditiveAsync("Recorded");
        Application.LoadLevelAdditive("Ring");  // The next frame ends both loads at once.
        yield return load;
        Check.True(GameObject.Find("recorded").GetComponent<Sleeper>().isAwake);
    }

    public IEnumerator ACoroutineCanBeStoppedWhileItWaitsForALoad()
    {
        Dog dog = Spawn<Dog>();
        AsyncOperation load = Application.LoadLevelAdditiveAsync("Recorded");
        dog.StartCoroutine(NoteLevelAfter(load));
        dog.StopAllCoroutines();
        StartCoroutine("NoteLevelAfter", load);
        StopCoroutine("NoteLevelAfter");
        yield return load;
        Check.False(TakeNotes().Contains("Empty"), "the end of the coroutine");
    }

    public IEnumerator WhatFixedUpdateMakesStartsBeforeItTouchesAnything()
    {
        Spawn<BoxCollider>();
        Spawn<Chute>();
        yield return new WaitForFixedUpdate();
        CheckNotes("Start OnCollisionEnter");
    }

    public IEnumerator WhatAppearsBetweenTwoStepsStartsBeforeItTouchesAnything()
    {
        Spawn<BoxCollider>();
        Time.timeScale = 2;  // Gives each frame two steps.
        yield return null;
        yield return new WaitForFixedUpdate();
        Pallet.DropCrate();
        yield return Frames(2);
        CheckNotes("Start OnCollisionEnter");
    }

    public void UnknownLevelsAreRefused()
    {
        Check.True(Application.CanStreamedLevelBeLoaded(3) && !Application.CanStreamedLevelBeLoaded(4));
        Check.True(Application.CanStreamedLevelBeLoaded("Ring") && !Application.CanStreamedLevelBeLoaded("Nowhere"));
        ExpectLog("Level 'Nowhere' (-1) couldn't be loaded");
        Check.True(Application.LoadLevelAsync("Nowhere") == null);
    }

    public void AStackTraceMayPassThroughAnInternalCallWithAnOptionalParameter()
    {
        string trace = "";
        Overhear(() =>
        {
            Application.RegisterLogCallback((message, stack, type) => trace = StackTraceUtility.ExtractStackTrace());
            Spawn<Animation>().Play("missing");
        });
        Check.True(trace.Contains("LevelTests"), "the caller in " + trace);
    }

    private IEnumerator NoteLevelAfter(AsyncOperation load)
    {
        yield return load;
        Note(Application.loadedLevelName);
    }

    private static IEnumerator CollectEveryFrame()
    {
        while (true)
        {
            GC.Collect();
            yield return null;
        }
    }
}

public class Hero : MonoBehaviour
{
    private void OnDisable()
    {
        new GameObject("debris");
        Application.LoadLevel("Empty");
    }
}

/// <summary>Has no OnEnable, which would awaken it early.</summary>
public class Newcomer : MonoBehaviour
{
    private bool isAwake;

    private void Awake() => isAwake = true;

    private void OnLevelWasLoaded(int level) =>
        Check.True(isAwake && GetComponent<Sleeper>().isAwake, "Awake of all before the news of the level");

    private void Start() => Check.True(GetComponent<Sleeper>().isAwake, "Awake of all before any Start");
}

public class Sleeper : MonoBehaviour
{
    public bool isAwake;

    private void Awake() => isAwake = GameObject.Find("Test runner") != null;  // That was kept.
}

public class Chute : MonoBehaviour
{
    private void FixedUpdate()
    {
        enabled = false;
        new GameObject("Pallet", typeof(Pallet));
    }
}

public class Pallet : MonoBehaviour
{
    public static void DropCrate() =>
        new GameObject("Crate", typeof(BoxCollider), typeof(Rigidbody), typeof(Crate)).transform.position = Vector3.up;

    private void Start() => DropCrate();
}

public class Crate : MonoBehaviour
{
    private void Start() => ScriptTest.Note("Start");

    private void OnCollisionEnter() => ScriptTest.Note("OnCollisionEnter");
}

public class Link : MonoBehaviour
{
    public const int Count = 200;

    public string label;
    public Link next;
    public GameObject owner;
    public Settings settings;
}

public class Settings : ScriptableObject
{
    public int volume;

    public Settings() => Debug.Log("settings");

    private void Awake() => ScriptTest.Note("Awake");

    private void OnEnable() => ScriptTest.Note("OnEnable");
}

public class Builder : MonoBehaviour
{
    // Half read, when the level is loaded; the level's author runs it as well.
    public readonly int volume = ((Settings)Resources.Load("settings/shared"))?.volume + 7 ?? 0;
    private readonly GameObject own = new GameObject("own");
}

public class SelfAware : MonoBehaviour
{
    private readonly string label;

    public SelfAware() => label = name;
}

[Serializable]
public class Letter
{
    public int size = 1;
}

public class Satchel : MonoBehaviour
{
    public string[] labels = new string[1];
    public Letter spare;
    public List<int> prices = new List<int>();
    public List<Action> errands;
    public string owner;
    public AnimationCurve sway;
    public Letter[] pockets = new Letter[30];
}
