using System;
using System.Collections;
using System.Runtime.InteropServices;
using VexilEngine;

public class MessageTests : ScriptTest
{
    public void ArgumentsAreConvertedToTheParameter()
    {
        gameObject.AddComponent<Heir>().enabled = false;
        gameObject.SendMessage("TakeInt", 2.7f);
        gameObject.SendMessage("TakeInt", -2.7);
        gameObject.SendMessage("TakeFloat", 3);
        gameObject.SendMessage("TakeFloat", 7.0);
        gameObject.SendMessage("TakeLong", 4);
        gameObject.SendMessage("TakeVector", Vector3.up);
        gameObject.SendMessage("TakeObject", 5);
        gameObject.SendMessage("TakeNullable", 6);
        gameObject.SendMessage("TakeNothing", "ignored");
        gameObject.SendMessage("NoSuchMethod");
        CheckNotes("2 -2 3 7 4 1 5 6 MessageTests");
    }

    public void AnArgumentThatCannotFitIsReported()
    {
        gameObject.AddComponent<Receiver>();
        ExpectLog("Calling function TakeInt with no parameters but the function requires 1.");
        gameObject.SendMessage("TakeInt");
        ExpectLog("MissingMethodException");
        gameObject.SendMessage("TakeVector", "text");
        CheckNotes("");
    }

    public void OverloadsAreToldApartByTheArgument()
    {
        Receiver receiver = gameObject.AddComponent<Receiver>();
        gameObject.SendMessage("Hurt");
        gameObject.SendMessage("Hurt", 3);
        receiver.StartCoroutine("Heal");
        receiver.StartCoroutine("Heal", 4);
        CheckNotes("hurt 3 healed 4");
    }

    public void AGenericMethodIsNoReceiverButAMethodOfAGenericBaseIs()
    {
        GameObject target = Spawn<TextReceiver>().gameObject;
        target.SendMessage("TakeAnything", "text");
        target.SendMessage("Take", "text");
        CheckNotes("text");
        ExpectLog("NullReferenceException");
        target.SendMessage("Fail");
    }

    public void MessagesTravelUpAndDownPastInactiveObjects()
    {
        Transform top = Node("top", null), middle = Node("middle", top), bottom = Node("bottom", middle);
        Node("sibling", top);
        middle.gameObject.active = false;

        top.gameObject.BroadcastMessage("TakeNothing");
        CheckNotes("top bottom sibling");
        bottom.gameObject.SendMessageUpwards("TakeNothing");
        CheckNotes("bottom top");
        bottom.gameObject.SendMessageUpwards("Vanish");
        CheckNotes("bottom");
        top.gameObject.BroadcastMessage("Vanish");
        CheckNotes("top");
    }

    public IEnumerator AReceiverMayBeACoroutine()
    {
        Spawn<Receiver>().gameObject.SendMessage("Linger");
        CheckNotes("first");
        yield return null;
        CheckNotes("second");
    }

    private static Transform Node(string name, Transform parent)
    {
        Receiver receiver = Spawn<Receiver>(parent);
        receiver.name = name;
        return receiver.transform;
    }
}

public class Receiver : MonoBehaviour
{
    private void TakeInt(int value) => ScriptTest.Note(value);

    private void TakeFloat(float value) => ScriptTest.Note(value);

    private void TakeLong(long value) => ScriptTest.Note(value);

    private void TakeVector(Vector3 value) => ScriptTest.Note(value.y);

    private void TakeObject(object value) => ScriptTest.Note(value);

    private void TakeNullable(int? value) => ScriptTest.Note(value);

    private void TakeNothing() => ScriptTest.Note(name);

    private void Hurt() => ScriptTest.Note("hurt");

    private void Hurt(int points) => ScriptTest.Note(points);

    private IEnumerator Heal(int points)
    {
        ScriptTest.Note(points);
        yield break;
    }

    private IEnumerator Heal()
    {
        ScriptTest.Note("healed");
        yield break;
    }

    private void Vanish()
    {
        TakeNothing();
        DestroyImmediate(gameObject);
    }

    private IEnumerator Linger()
    {
        ScriptTest.Note("first");
        yield return null;
        ScriptTest.Note("second");
    }

    private void OnLevelWasLoaded(object level) => ScriptTest.Note(level);

    private void OnApplicationPause(bool paused) => ScriptTest.Note(paused);

    private void OnJointBreak(object force) => ScriptTest.Note(force);

    private void OnParticleCollision(GameObject other) => ScriptTest.Note(other.name);

    private void OnControllerColliderHit(Transform hit) => ScriptTest.Note("hit");

    private void OnPreCull() => ScriptTest.Note("OnPreCull");
}

public class Heir : Receiver
{
}

public class ReceiverOf<T> : MonoBehaviour where T : class
{
    private void Take(T value) => ScriptTest.Note(value);

    private void TakeAnything<TOther>(object value) => ScriptTest.Note(typeof(TOther));

    private void Fail() => Take(GameObject.Find("Nobody").GetComponent<T>());
}

public class TextReceiver : ReceiverOf<string>
{
}

/// <summary>Has native code write where nothing is.</summary>
public static class Wrecker
{
    public static void Wreck() => Marshal.Copy(new byte[1], 0, (IntPtr)16, 1);
}

public class Thrower : MonoBehaviour
{
    private void Update()
    {
        ScriptTest.Note(GameObject.Find("Nobody").name);
    }
}

public class Ground : MonoBehaviour
{
    protected void ShiftLightmapIndex(int offset) => ScriptTest.Note($"{name} {offset}");
}

public class Lawn : Ground
{
}
