using System;
using System.Collections;
using System.Collections.Generic;
using VexilEngine;
using Object = VexilEngine.Object;

public class ObjectTests : ScriptTest
{
    public IEnumerator ADestroyedObjectEqualsNullAndThrows()
    {
        var doomed = new GameObject();
        Transform part = doomed.transform;
        Destroy(doomed);
        Check.Equal("New Game Object (VexilEngine.GameObject)", doomed.ToString());
        yield return null;

        Check.True(doomed == null && !part && doomed == (Object)part && doomed.Equals("text"));
        Check.Equal("null", doomed.ToString());
        Check.Throws<NullReferenceException>(() => Note(doomed.name), "");
        Check.Throws<NullReferenceException>(() => part.position = Vector3.one, "");
        Destroy(doomed);
        DestroyImmediate(doomed);
        DontDestroyOnLoad(doomed);

        var late = new GameObject();
        Destroy(late, 0.3f);
        yield return new WaitForSeconds(0.2f);
        Check.True(late);
        yield return new WaitForSeconds(0.2f);
        Check.False(late);
    }

    public IEnumerator DestroySilencesTheScriptsOfAnObjectAndItsChildrenAtOnce()
    {
        Recorder doomed = Spawn<Recorder>(), child = Spawn<Recorder>(doomed.transform);
        TakeNotes();
        Destroy(doomed.gameObject);
        CheckNotes("OnDisable OnDisable");
        child.transform.parent = null;
        Destroy(child.gameObject);
        yield return Frames(2);
        CheckNotes("OnDestroy OnDestroy");
    }

    public IEnumerator WhatLeavesADoomedObjectGoesOnAndSoDoCopies()
    {
        Dog fleet = Spawn<Dog>(), ship = Spawn<Dog>(fleet.transform), saved = Spawn<Dog>(ship.transform);
        Dog resting = saved.gameObject.AddComponent<Dog>(), dismissed = saved.gameObject.AddComponent<Dog>();
        resting.enabled = false;
        Destroy(fleet.gameObject);
        Destroy(ship.gameObject);
        saved.transform.parent = null;
        dismissed.enabled = false;
        var copy = (Dog)Instantiate(ship);
        yield return Frames(2);
        Check.True(!fleet && !ship && saved.enabled && copy.enabled);
        Check.False(resting.enabled || dismissed.enabled, "as the script left them");
    }

    public void WhatIsDestroyedCanStillBeRemovedFromACollection()
    {
        Dog dog = Spawn<Dog>();
        var known = new Dictionary<Object, int> { { dog, 1 }, { dog.transform, 2 }, { dog.gameObject, 3 } };
        var keys = new List<Object>(known.Keys);
        DestroyImmediate(dog.gameObject);
        foreach (Object key in keys)
            Check.True(key == null && known.Remove(key));
    }

    public void WrappersKeepTheirIdentityAcrossCollections()
    {
        var watched = new WeakReference(new GameObject("Kept ü").transform);
        GC.Collect();
        Check.True(ReferenceEquals(watched.Target, GameObject.Find("Kept ü").transform));
    }

    public void ClonesAreRenamedAndPlaced()
    {
        var clone = (GameObject)Instantiate(new GameObject("Rock"), Vector3.up, Quaternion.Euler(0, 90, 0));
        Check.Equal("Rock(Clone)", clone.name);
        Check.Equal(Vector3.up, clone.transform.position);
        Check.Equal(90f, Mathf.Round(clone.transform.eulerAngles.y));
        Check.Throws<ArgumentException>(() => Instantiate(null));
    }

    public void ACopyLeavesWhatTheEngineAndUnstoredFieldsShareAsItIs()
    {
        Signboard original = Spawn<Signboard>();
        original.style = new GUIStyle { name = "gilt" };
        original.style.padding.left = 3;
        var copy = (Signboard)Instantiate(original);
        Check.True(copy.style.name == "gilt" && GUIStyle.none.name == "");
        Check.Equal(0f, GUIStyle.none.CalcSize(GUIContent.none).x);
        Check.Equal(3f, copy.style.CalcSize(GUIContent.none).x);
        Check.True(copy.visitors == Signboard.Visitors, "a list that is not stored stays shared");
    }

    public void CopiesAwakenInTheOrderOfTheirOriginals()
    {
        GameObject original = Spawn<Riser>().gameObject;
        original.AddComponent<Riser>().label = "second";
        Spawn<Riser>(original.transform).label = "child";
        TakeNotes();
        for (int generation = 0; generation < 2; generation++)
        {
            original = (GameObject)Instantiate(original);
            CheckNotes("first second child");
        }
    }

    public void TagsMustBeDefined()
    {
        gameObject.tag = "Player";
        Check.True(CompareTag("Player") && GameObject.FindWithTag("Player") == gameObject);
        Check.Equal(gameObject, GameObject.FindGameObjectsWithTag("Player")[0]);
        Check.Throws<VexilException>(() => CompareTag("Nobody"), "Tag: Nobody is not defined!");
    }

    public void ComponentsAreFoundByBaseClassInterfaceAndName()
    {
        Dog dog = gameObject.AddComponent<Dog>();
        Check.True(GetComponent<Animal>() == dog && GetComponent<INoisy>() == (INoisy)dog);
        Check.True(gameObject.GetComponent("Dog") == dog && gameObject.GetComponent("Transform") == transform);
        Check.Equal(2, gameObject.GetComponents<MonoBehaviour>().Length);
        Check.Equal(3, GetComponents(typeof(Component)).Length);
        Check.True(GetComponent<Camera>() == null && GetComponent(null) == null);
        GameManager manager = gameObject.AddComponent<GameManager>();
        Check.True(manager && GetComponent<GameManager>() == manager, "a script named like a class of the engine");
        Check.Equal(manager, gameObject.GetComponent("GameManager"));
    }

    public void SearchesOfChildrenPassOverInactiveObjectsButNotTheirChildren()
    {
        Dog parent = Spawn<Dog>(), child = Spawn<Dog>(parent.transform);
        parent.gameObject.active = false;
        Check.Equal(child, parent.gameObject.GetComponentInChildren<Dog>());
        Check.Equal(1, parent.gameObject.GetComponentsInChildren<Dog>().Length);
        Check.Equal(1, parent.gameObject.GetComponentsInChildren(typeof(Animal)).Length);
        child.gameObject.active = false;
        Check.Equal(2, parent.gameObject.GetComponentsInChildren(typeof(Animal), true).Length);
    }

    public void AHierarchyIsSwitchedChildrenFirst()
    {
        Transform top = Spawn<Announcer>().transform, middle = Spawn<Announcer>(top).transform;
        top.name = "top";
        middle.name = "middle";
        Spawn<Announcer>(middle).name = "bottom";
        Spawn<Announcer>(top).name = "sibling";
        Spawn<Transform>(top).name = "sibling's";
        top.gameObject.SetActiveRecursively(false);
        CheckNotes("bottom middle sibling top");
    }

    public void AGenericScriptIsRefusedButOneDerivedFromItIsNot()
    {
        ExpectLog("Can't add script behaviour Pool`1. The script class can't be generic!");
        Check.True(gameObject.AddComponent<Pool<Dog>>() == null);
        ExpectLog("Can't add script behaviour Pool`1. The script class can't be generic!");
        Check.True(gameObject.AddComponent(typeof(Pool<>)) == null);
        DogPool pool = gameObject.AddComponent<DogPool>();
        Check.True(pool != null && GetComponent<Pool<Dog>>() == pool);
    }

    public void TheOldAnimationCallsPointToTheirSuccessors()
    {
        ExpectLog("gameObject.PlayAnimation(); is not supported anymore. Use animation.Play();");
        ExpectLog("gameObject.StopAnimation(); is not supported anymore. Use animation.Stop();");
        gameObject.PlayAnimation();
        gameObject.StopAnimation();
    }

    public IEnumerator RequiredComponentsComeFirstAndStay()
    {
        Spawn<Dog>();
        GameObject kennel = Spawn<Doghouse>().gameObject;
        Check.True(kennel.GetComponents(typeof(Component))[1] is Dog);
        kennel.AddComponent<Kennel>();
        Check.Equal(1, kennel.GetComponents<Dog>().Length, "one serves both");
        ExpectLog("Doghouse (Script)");
        DestroyImmediate(kennel.GetComponent<Dog>());
        ExpectLog("Doghouse (Script)");
        Destroy(kennel.GetComponent<Dog>());
        yield return Frames(2);
        Check.True(kennel.GetComponent<Dog>().enabled);
    }

    public void ScriptsMayRequireEachOtherAlsoOnAnObjectThatOneOfThemMakes()
    {
        // Only a class that has a script asset can be required, and its first use makes one.
        DestroyImmediate(Spawn<Egg>().gameObject);
        Egg.hatches = true;
        GameObject nest = Spawn<Hen>().gameObject;
        foreach (GameObject owner in new[] { nest, GameObject.Find("Egg") })
        {
            Check.Equal(3, owner.GetComponents(typeof(Component)).Length, owner.name);
            Check.True(owner.GetComponent<Hen>() && owner.GetComponent<Egg>(), owner.name);
        }
    }

    public void UnsuitableClassesAreRefused()
    {
        ExpectLog("Can't add script behaviour Animal. The script class can't be abstract!");
        ExpectLog("Can't add script behaviour INoisy. The script can't be an interface!");
        ExpectLog("Can't add script behaviour String. The script needs to derive from MonoBehaviour!");
        foreach (Type type in new[] { typeof(Animal), typeof(INoisy), typeof(string) })
            Check.True(gameObject.AddComponent(type) == null);
    }
}

public class Announcer : MonoBehaviour
{
    private void OnDisable()
    {
        ScriptTest.Note(name);
        transform.parent = null;
        DestroyImmediate(GameObject.Find(name + "'s"));
    }
}

public class Signboard : MonoBehaviour
{
    public static readonly List<INoisy> Visitors = new List<INoisy>();

    public GUIStyle style = GUIStyle.none;
    public List<INoisy> visitors = Visitors;
}

public class Riser : MonoBehaviour
{
    public string label = "first";

    private void Awake() => ScriptTest.Note(label);
}

public interface INoisy
{
}

public abstract class Animal : MonoBehaviour
{
}

public class Dog : Animal, INoisy
{
}

public class GameManager : MonoBehaviour
{
}

[RequiredComponents(typeof(Dog))]
public class Kennel : MonoBehaviour
{
}

public class Doghouse : Kennel
{
}

[RequiredComponents(typeof(Egg))]
public class Hen : MonoBehaviour
{
}

[RequiredComponents(typeof(Hen))]
public class Egg : MonoBehaviour
{
    public static bool hatches;

    private void Awake()
    {
        if (!hatches)
            return;
        hatches = false;
        new GameObject("Egg").AddComponent<Egg>();
    }
}

public class Pool<T> : MonoBehaviour
{
    public List<T> items = new List<T>();
}

public class DogPool : Pool<Dog>
{
}
