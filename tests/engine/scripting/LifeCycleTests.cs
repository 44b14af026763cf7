using System;
using System.Collections;
using VexilEngine;

public class LifeCycleTests : ScriptTest
{
    private static readonly WaitForEndOfFrame EndOfFrame = new WaitForEndOfFrame();

    public IEnumerator AwakeAndStartRunOnceAndTheRestInOrder()
    {
        yield return EndOfFrame;
        Recorder recorder = Spawn<Recorder>();
        CheckNotes("Awake OnEnable");
        yield return EndOfFrame;
        CheckNotes("Start FixedUpdate Update LateUpdate");

        recorder.enabled = false;
        recorder.enabled = true;
        yield return EndOfFrame;
        CheckNotes("OnDisable OnEnable FixedUpdate Update LateUpdate");

        Destroy(recorder.gameObject);
        CheckNotes("OnDisable");
        yield return EndOfFrame;
        CheckNotes("OnDestroy");
    }

    public IEnumerator TheRareCallsHaveTheirPlacesToo()
    {
        Thorough script = Spawn<Thorough>();
        CheckNotes("Awake OnValidate");
        yield return Frames(2);
        script.enabled = false;
        CheckNotes("Main Start OnDisable OnDisableINTERNAL");
    }

    public void AScriptOnAnInactiveObjectWaitsForItsActivation()
    {
        var owner = new GameObject { active = false };
        DestroyImmediate(owner.AddComponent<Recorder>());
        owner.AddComponent<Recorder>();
        CheckNotes("");
        owner.active = true;
        CheckNotes("Awake OnEnable");
    }

    public IEnumerator AnAwakeThatDisablesTheScriptSkipsOnEnableAndStart()
    {
        Spawn<Shy>();
        yield return Frames(2);
        CheckNotes("");
    }

    public void EachOnDisableFollowsAnOnEnable()
    {
        DestroyImmediate(Spawn<Fickle>());
        CheckNotes("OnEnable OnDisable OnDestroy");
    }

    public IEnumerator AStartThatDisablesTheScriptIsItsLastCall()
    {
        // After these waits the first LateUpdate, or the first Update, comes before the usual time of Start.
        foreach (object wait in new object[] { null, new WaitForFixedUpdate() })
        {
            yield return wait;
            Spawn<Idle>();
            yield return Frames(3);
            CheckNotes("Start");
        }
    }

    public IEnumerator AScriptMayDestroyItselfInAnyCall()
    {
        foreach (string fatalCall in new[] { "Awake", "OnEnable", "Start", "Update", "Coroutine" })
        {
            Fleeting.fatalCall = fatalCall;
            var owner = new GameObject("Fleeting", typeof(Fleeting));
            yield return Frames(3);
            Check.True(owner == null, "destruction in " + fatalCall);
            Check.True(TakeNotes().EndsWith(fatalCall), "silence after " + fatalCall);
        }
    }

    public IEnumerator AMethodThatDoesNotFitIsReportedOnceAndNeverCalled()
    {
        ExpectLog("Script error: Update() can not take parameters.\nThe method is in the class Misfit.");
        ExpectLog("Script error: Awake() can not be a coroutine.");
        ExpectLog("Script error: OnCollisionEnter\nThis message parameter has to be of type: Collision\nThe message");
        ExpectLog("Script error: OnTriggerEnter\nThis message parameter has to be of type: ");
        ExpectLog("Script error: OnApplicationQuit\nThe message may not have any parameters.");
        ExpectLog("Script error: OnRenderImage.\nThe function must have exactly 2 parameters.");
        Spawn<Misfit>();
        Spawn<Misfit>();
        yield return Frames(2);
        CheckNotes("");
    }

    public void ASmallAssemblyWithInternalCallsHasTheCodeOfItsLastMethod() => Check.Equal(4, SmallPlugin.Last());

    public void ConsoleOutputAndTheWallClockWork()
    {
        Console.WriteLine("{0:F1}", 1.5);
        Check.True(DateTime.Now.Year > 2000);
    }

    private class Thorough : MonoBehaviour
    {
        private void Awake() => Note("Awake");

        private void OnValidate() => Note("OnValidate");

        private void Start() => Note("Start");

        private void Main() => Note("Main");

        private void OnDisableINTERNAL() => Note("OnDisableINTERNAL");

        private void OnDisable() => Note("OnDisable");
    }

    private class Shy : MonoBehaviour
    {
        private void Awake() => enabled = false;

        private void OnEnable() => Note("OnEnable");

        private void Start() => Note("Start");

        private void OnDisable() => Note("OnDisable");
    }

    private class Fickle : MonoBehaviour
    {
        private void Awake() => Toggle();

        private void OnEnable() => Note("OnEnable");

        private void OnDisable() => Note("OnDisable");

        private void OnDestroy()
        {
            Note("OnDestroy");
            Toggle();
        }

        private void Toggle()
        {
            enabled = false;
            enabled = true;
        }
    }

    private class Idle : MonoBehaviour
    {
        private void Start(int level) => Note("an overload");

        private void Start()
        {
            Note("Start");
            enabled = false;
        }

        private void Update() => Note("Update");

        private void LateUpdate() => Note("LateUpdate");
    }

    private class Fleeting : MonoBehaviour
    {
        public static string fatalCall;

        private void Awake() => Visit("Awake");

        private void OnEnable() => Visit("OnEnable");

        private IEnumerator Start()
        {
            Visit("Start");
            yield return null;
            Visit("Coroutine");
            yield return null;
            Visit("Resumed");
        }

        private void Update() => Visit("Update");

        private void Visit(string call)
        {
            Note(call);
            if (call == fatalCall)
                DestroyImmediate(gameObject);
        }
    }

    private class Fitting : MonoBehaviour
    {
        private void Update() => Note("the hidden Update");
    }

    private class Misfit : Fitting
    {
        private void Update(int frame) => Note("Update");

        private IEnumerator Awake() => null;

        private void OnCollisionEnter(int other) { }

        private void OnTriggerEnter(GameObject other) { }

        private void OnApplicationQuit(bool really) { }

        private void OnRenderImage(RenderTexture source) { }
    }
}
