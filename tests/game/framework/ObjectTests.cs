using System;
using System.Collections;
using VexilEngine;

public class ObjectTests : FrameworkTest
{
    public void TheComponentsOfAGameObjectShareOneTarget()
    {
        var owner = new GameObject("Shared");
        owner.transform.position = X(3);
        Witness first = owner.AddComponent<Witness>(), second = owner.AddComponent<Witness>();
        second.MoveBy(X(1));
        Check.Near(X(4), first.GetPositionState());

        first.DestroyObject();
        second.DestroyKeepChildren();
        CheckNotes("Shared:destroying");
    }

    public IEnumerator DestroyingAnObjectTakesAllBelowItBottomUp()
    {
        MakeFamily().DestroyObject();
        CheckNotes("A1:destroying A:destroying B:destroying C:destroying Root:destroying");
        yield return Steps();
        Check.Equal("", Survivors());
    }

    public IEnumerator KeptChildrenAreSetFreeUnlessMarkedToGoAlong()
    {
        Witness root = MakeFamily();
        GameObject.Find("A").GetComponent<Witness>().Target.destroyWithParent = true;
        root.DestroyKeepChildren();
        CheckNotes("A:destroying Root:destroying");
        yield return Steps();
        Check.Equal("/A1 /B /C", Survivors());
    }

    public IEnumerator DestroyingChildActorsEndsAtTheStopType()
    {
        Witness root = MakeFamily();
        GameObject.Find("B").AddComponent<TPEmptyBehaviour>();
        root.DestroyChildActors(typeof(TPEmptyBehaviour));
        root.DestroyObject();
        CheckNotes("A1:destroying A:destroying B:destroying");
        yield return Steps();
        Check.Equal("/Root Root/C", Survivors());
    }

    public IEnumerator ATreeIsDestroyedExceptForExactlyTheKeptType()
    {
        Witness root = MakeFamily();
        GameObject.Find("A1").AddComponent<TPActor>();
        TPObjectFactory.DestroyTreeExcept(root.gameObject, typeof(TPActor));
        yield return Steps();
        Check.Equal("/A1", Survivors());
    }

    public void AttachingSnapsKeepsTheOffsetOrKeepsThePlace()
    {
        Witness parent = Make("Parent");
        parent.SetLocalPosition(X(10));
        Action<Witness>[] ways =
        {
            child => child.AttachTo(parent),
            child => child.AttachTo(parent, true),
            child => child.AttachKeepPlace(parent.gameObject),
        };
        foreach (Action<Witness> attach in ways)
        {
            Witness child = Make("Child");
            child.SetLocalPosition(X(1));
            attach(child);
            Note($"{child.GetWorldPosition().x}/{child.GetPositionState().x}");
        }
        CheckNotes("10/10 11/1 1/-9");
    }

    public void CreatorsPlaceThroughTheComponentIfThereIsOne()
    {
        Quaternion turn = Quaternion.AngleAxis(30, Vector3.up);
        Witness prefab = Make("Prefab");
        prefab.RotateBy(turn);
        TPObjectSuper copy = TPObjectFactory.CloneObject(prefab.gameObject, X(2), turn);
        Check.Near(X(2), copy.GetPositionState());
        Check.Near(Heading(60), copy.Forward());

        GameObject bare = TPObjectSuper.CreateGameObject("Square", X(2), turn);
        Check.Near(X(2) + Heading(30), bare.transform.position + bare.transform.forward);
        Check.True(TPObjectSuper.CreateObject("Square", X(2)) == null && TPObjectSuper.CreateObject("Nothing") == null);
        Check.Near(X(2), TPObjectFactory.LoadGameObjectUnder(bare, "Square", X(9)).transform.position);
    }

    public void EveryCreatorPassesOnThePlaceAndTheTurnItIsGiven()
    {
        GameObject prefab = Make("Prefab").gameObject;
        // The loaders then find a framework component on what they load.
        ((GameObject)Resources.Load("Square")).AddComponent<Witness>();
        Quaternion turn = Quaternion.AngleAxis(90, Vector3.up);
        Type type = typeof(Witness);
        Action<Vector3, float, Component[]> areAt = (place, heading, made) =>
        {
            for (int i = 0; i < made.Length; i++)
                Check.Near(place + Heading(heading), made[i].transform.position + made[i].transform.forward, 1e-3f,
                           $"creator {i} at {place}");
        };

        areAt(Vector3.zero, 0, new Component[]
        {
            TPObjectSuper.CreateObject(prefab, "Witness"), TPObjectSuper.CreateObject(prefab, type),
            TPObjectSuper.CreateObject("Square", "Witness"),
            TPObjectFactory.LoadGameObjectUnder(prefab, "Square").transform,
        });
        areAt(X(2), 0, new Component[]
        {
            TPObjectSuper.CreateObject(prefab, X(2)), TPObjectSuper.CreateObject(prefab, X(2), type),
            TPObjectSuper.CreateObject(prefab, X(2), "Witness"), TPObjectSuper.CreateObject("Square", X(2), "Witness"),
            TPObjectSuper.CreateGameObject("Square", X(2)).transform,
            TPObjectFactory.InstantiateObject(prefab, X(2), type),
        });
        areAt(X(3), 90, new Component[]
        {
            TPObjectSuper.CreateObject("Square", X(3), turn, "Witness"),
            TPObjectFactory.LoadObject("Square", X(3), turn), TPObjectFactory.ClonePlaced(prefab, X(3), turn).transform,
        });
    }

    public IEnumerator LayersActivityAndDestructionReachTheWholeTreeButVisibilityOnlyTheChildren()
    {
        Witness root = MakeFamily();
        GameObject child = GameObject.Find("A"), grandchild = GameObject.Find("A1");
        foreach (GameObject member in new[] { root.gameObject, child, grandchild })
            member.AddComponent<MeshRenderer>();
        root.SetVisible(false);
        Check.True(!root.renderer.enabled && !child.renderer.enabled && grandchild.renderer.enabled);

        root.SetLayer(9);
        TPObjectFactory.SetLayerRecursive(child, 10);
        Check.Equal("9 10", $"{GameObject.Find("C").layer} {grandchild.layer}");
        TPObjectFactory.SetActiveRecursive(child, false);
        Check.Equal("/Root Root/B Root/C", Survivors());

        TPObjectFactory.AttachNamed(root.gameObject, new GameObject(), "A");
        Check.Equal("/Root Root/A Root/B Root/C", Survivors());
        TPObjectFactory.DestroyRecursive(root.gameObject);
        yield return Steps();
        Check.True(Survivors() == "" && grandchild == null);
        CheckNotes("");
    }

    public IEnumerator APoolOfComponentsInitialisesWhatItReusesAndIsEmptiedToSaveMemory()
    {
        var pool = new TPObjectPool();
        Func<string, Component> take = argument =>
            pool.TakeComponent(name => Make((string)name), (item, value) => Note(item.name + ":" + value), argument);
        Component first = take("A");
        pool.ReleaseComponent(first);
        Check.False(first.gameObject.active);
        Check.True(take("again") == first && first.gameObject.active);
        CheckNotes("A:again");

        pool.ReleaseComponent(first);
        TPSpriteGlobals.Compact();
        yield return Steps();
        Check.True(first == null && pool.Count() == 0);
    }

    public IEnumerator APoolHandsOutItsLatestLivingObject()
    {
        var pool = new TPObjectPool();
        TPObjectCreator create = name => Make((string)name);
        TPObjectSuper first = pool.TakeObject(create, "A"), second = pool.TakeObject(create, "B");
        TPObjectSuper third = pool.TakeObject(create, "C");
        second.SetNotifyOnDisable(true);
        second.AttachTo(first);
        foreach (TPObjectSuper item in new[] { second, first, third, null })
            pool.ReleaseObject(item);
        CheckNotes("B:returned A:returned C:returned");
        Check.True(!second.gameObject.active && second.transform.parent == null);

        DestroyImmediate(third.gameObject);
        Check.Equal(first, pool.TakeObject(create, "again"));
        TPObjectPool.DestroyAll();
        CheckNotes("A:again B:destroying");
        yield return Steps();
        Check.True(second == null && pool.Count() == 0);
    }

    public void DisablingCanNotifyOrDestroy()
    {
        Witness notified = Make("A"), doomed = Make("B");
        notified.SetNotifyOnDisable(true);
        doomed.SetDestroyOnDisable(true);
        notified.SetActive(false);
        doomed.SetActive(false);
        CheckNotes("A:returned A:unpooled B:destroying");
    }

    public void OnlyTheUserOfALinkKeepsItUpToDate()
    {
        Transform eye = Spawn<Transform>();
        GameObject user = new GameObject("User"), other = new GameObject("Other");
        TPObjectLink link = TPObjectLink.Attach(eye, user);
        Check.Near(Heading(180), link.facing * Vector3.forward);

        eye.forward = Heading(90);
        Check.Equal(link, link.Update(eye, other));
        Check.Near(Heading(0), link.forward);
        user.active = false;
        Check.Near(Heading(90), link.Update(eye, other).forward);
        Check.True(link.Update(transform, other) != link, "another link for another camera");

        eye.forward = Heading(30);
        link.Detach(other);
        Check.Near(Heading(30), link.Update(eye, gameObject).forward, 1e-4f, "the next caller takes over");
        TPObjectSuper.RemoveLink(eye);
        Check.True(TPObjectSuper.GetLink(eye) != link, "a new link after the removal");
    }

    public void ABeamShowsItsFaceToTheCameraEvenEndOn()
    {
        TPObjectLink link = TPObjectLink.Attach(Spawn<Transform>(), gameObject);
        Witness beam = Make("Beam");
        var corners = new Vector3[4];
        beam.Target.BuildBeamQuad(link, ref corners, 1, 10);
        Check.Near(new Vector3(1, -1, 10), corners[3]);

        beam.RotateBy(Vector3.up, 90);
        beam.Target.BuildBeamQuad(link, ref corners, 1, 10);
        Check.Near(new Vector3(-1, -1, 0), corners[0]);
        Check.Near(new Vector3(11, 1, 0), corners[3]);
        Check.Near(Heading(0), beam.Forward());
    }

    public IEnumerator TheFirstPersistentObjectStaysAndTidiesUpAfterALoad()
    {
        TPPersistentObject first = Spawn<TPPersistentObject>(), second = Spawn<TPPersistentObject>();
        yield return Steps();
        Check.True(TPDeviceSettings.persistentObject == first && second == null);

        TPDeviceSettings.suspendEvent2 += () => Note("second");
        TPDeviceSettings.suspendEvent1 += () => Note("first");
        first.gameObject.SendMessage("OnApplicationPause", false);
        first.gameObject.SendMessage("OnApplicationPause", true);
        CheckNotes("first second");
        first.gameObject.SendMessage("OnApplicationFocus", true);
        first.gameObject.SendMessage("OnApplicationFocus", false);
        CheckNotes("first second");

        var pool = new TPObjectPool();
        var pooled = new GameObject("Pooled");
        pool.Release(pooled);
        TPObjectLink link = TPObjectSuper.GetLink(transform);
        first.gameObject.SendMessage("OnLevelWasLoaded", 1);
        Check.True(pool.Count() == 0 && pooled != null && TPObjectSuper.GetLink(transform) != link);
    }

    public void RandomConesKeepWithinTheirAngles()
    {
        Vector3 axis = new Vector3(1, 2, -2).normalized;
        for (int draw = 0; draw < 100; draw++)
        {
            Vector3 tilted = TPTweenMath.RandomConeRotation(axis, 20, 30) * Vector3.forward;
            Check.Near(25, Mathf.Acos(Vector3.Dot(axis, tilted)) * Mathf.Rad2Deg, 5.01f);
            Check.Near(0, Vector3.Dot(axis, TPTweenMath.RandomPerpendicular(axis, 0, 360)));
            Check.Near(40, Vector3.Angle(axis, TPTweenMath.TiltRotation(axis, 40) * Vector3.forward), 0.01f);
            Check.Near(5, Vector3.Angle(axis, TPTweenMath.RandomConeDirection(axis, 10)), 5.01f);
        }
    }

    public IEnumerator TheFrameRateIsMeasuredInRealTime()
    {
        yield return UseFrameTime(0.5f);
        TPFrameRateDisplay display = Spawn<GUIText>().gameObject.AddComponent<TPFrameRateDisplay>();
        yield return Steps(25);
        Check.Near(10, display.GetFrameRate(), 0.01f);
        Check.False(display.IsSettled());
        yield return Steps(10);
        Check.True(display.IsSettled());
    }

    static Witness Make(string name, Witness parent = null)
    {
        Witness made = Spawn<Witness>(parent != null ? parent.transform : null);
        made.name = name;
        return made;
    }

    /// Root has the children A, B and C, and A has A1.
    static Witness MakeFamily()
    {
        Witness root = Make("Root");
        Make("A1", Make("A", root));
        Make("B", root);
        Make("C", root);
        return root;
    }

    /// Each member of the family that is left, after the name of its parent.
    static string Survivors()
    {
        string text = "";
        foreach (string name in new[] { "Root", "A", "A1", "B", "C" })
        {
            GameObject member = GameObject.Find(name);
            if (member != null)
                text += $" {member.transform.parent?.name}/{name}";
        }
        return text.Trim();
    }
}
