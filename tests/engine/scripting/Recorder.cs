using VexilEngine;

/// <summary>Notes each call that the engine makes on it.</summary>
public class Recorder : MonoBehaviour
{
    private void Awake() => ScriptTest.Note("Awake");

    private void OnEnable() => ScriptTest.Note("OnEnable");

    private void Start() => ScriptTest.Note("Start");

    private void FixedUpdate() => ScriptTest.Note("FixedUpdate");

    private void Update() => ScriptTest.Note("Update");

    private void LateUpdate() => ScriptTest.Note("LateUpdate");

    private void OnDisable() => ScriptTest.Note("OnDisable");

    private void OnDestroy() => ScriptTest.Note("OnDestroy");

    private static string TakeNotes() => ScriptTest.TakeNotes();
}
