using System;
using VexilEngine;
using Random = VexilEngine.Random;

public class TransformTests : ScriptTest
{
    private const float Tolerance = 1e-4f;

    private static readonly Vector3 Probe = new Vector3(0.3f, -1.2f, 2f);

    public void PointsFollowScaleThenZThenXThenYThenPosition()
    {
        Transform child = MakeChild();
        Vector3 inParent = new Vector3(0, 1, 0) + Euler(10, 20, 30, new Vector3(Probe.x, Probe.y * 2, Probe.z * 3));
        Vector3 inWorld = new Vector3(5, 0, -1) + Euler(40, 50, 60, inParent * 2);

        Check.Near(inWorld, child.TransformPoint(Probe), Tolerance);
        Check.Near(inWorld, child.localToWorldMatrix.MultiplyPoint(Probe), Tolerance);
        Check.Near(Probe, child.InverseTransformPoint(inWorld), Tolerance);
        Check.Near(Probe, child.localToWorldMatrix.inverse.MultiplyPoint(inWorld), Tolerance);
        Check.Near(Probe, child.worldToLocalMatrix.MultiplyPoint(inWorld), Tolerance);
        Check.Near(new Vector3(2, 4, 6), child.lossyScale, Tolerance);
        Check.Near(Euler(40, 50, 60, Euler(10, 20, 30, Probe)), child.TransformDirection(Probe), Tolerance);
        Check.Near(Probe, child.InverseTransformDirection(child.TransformDirection(Probe)), Tolerance);

        child.parent = null;
        Check.Near(inWorld, child.TransformPoint(Probe), Tolerance);
    }

    public void RotateTurnsAboutOwnOrWorldAxes()
    {
        Transform own = MakeChild(), world = MakeChild(), aboutOwnUp = MakeChild();
        Transform aboutUp = MakeChild(), orbiting = MakeChild();
        Vector3 ownExpected = own.TransformDirection(Euler(0, 90, 15, Probe));
        Vector3 worldExpected = Euler(0, 90, 15, world.TransformDirection(Probe));
        Vector3 ownUpExpected = aboutOwnUp.TransformDirection(Euler(0, 70, 0, Probe));
        Vector3 upExpected = Euler(0, 70, 0, aboutUp.TransformDirection(Probe));
        Vector3 orbitExpected = Vector3.one + Euler(0, 70, 0, orbiting.TransformPoint(Probe) - Vector3.one);

        own.Rotate(0, 90, 15);
        world.Rotate(0, 90, 15, Space.World);
        aboutOwnUp.Rotate(Vector3.up, 70);
        aboutUp.Rotate(Vector3.up, 70, Space.World);
        orbiting.RotateAround(Vector3.one, Vector3.up, 70);

        Check.Near(ownExpected, own.TransformDirection(Probe), Tolerance);
        Check.Near(worldExpected, world.TransformDirection(Probe), Tolerance);
        Check.Near(ownUpExpected, aboutOwnUp.TransformDirection(Probe), Tolerance);
        Check.Near(upExpected, aboutUp.TransformDirection(Probe), Tolerance);
        Check.Near(orbitExpected, orbiting.TransformPoint(Probe), Tolerance);
    }

    public void TranslateMovesAlongOwnWorldOrAnothersAxesAndIgnoresScale()
    {
        Transform mover = MakeChild();
        transform.rotation = Quaternion.Euler(0, 90, 15);
        Vector3 own = Euler(40, 50, 60, Euler(10, 20, 30, Probe)), others = Euler(0, 90, 15, Probe);
        Action<Vector3, Action> expectStep = (step, move) =>
        {
            Vector3 start = mover.position;
            move();
            Check.Near(step, mover.position - start, Tolerance);
        };

        expectStep(own, () => mover.Translate(Probe));
        expectStep(Probe, () => mover.Translate(Probe.x, Probe.y, Probe.z, Space.World));
        expectStep(others, () => mover.Translate(Probe.x, Probe.y, Probe.z, transform));
        expectStep(Probe, () => mover.Translate(Probe, (Transform)null));
    }

    public void LookingCopesWithoutADirectionOrAnUp()
    {
        transform.LookAt(Vector3.up);
        transform.LookAt(transform);
        transform.LookAt((Transform)null);
        Check.Near(Vector3.up, transform.forward);

        Transform child = MakeChild();
        child.LookAt(Probe);
        Check.Near((Probe - child.position).normalized, child.forward);
        Check.Near(0, child.right.y, Tolerance);
        child.LookAt(transform, Probe);
        Check.Near(0, Vector3.Dot(Probe, child.right), Tolerance);
        child.right = Probe;
        Check.Near(Probe.normalized, child.right);
        child.up = Probe;
        Check.Near(Probe.normalized, child.up);
        child.forward = Probe;          // Stays upright.
        Check.Near(Probe.normalized, child.forward);
        Check.Near(0, child.right.y, Tolerance);

        ExpectLog("Look rotation viewing vector is zero");
        Check.Equal(Quaternion.identity, Quaternion.LookRotation(Vector3.zero));
        Quaternion ahead = Quaternion.identity, aside = Quaternion.AngleAxis(90, Vector3.up * 2);
        Check.Near(new Vector3(0, 45, 0), Quaternion.Slerp(ahead, aside, 0.5f).eulerAngles, 1e-3f);
        Check.Near(new Vector3(0, 90, 0), Quaternion.Slerp(ahead, aside, 7f).eulerAngles, 1e-3f);
        Check.Near(Vector3.up * 2, Vector3.Slerp(Vector3.right, Vector3.up * 2, 7f));
    }

    public void ChildrenAreIndexedAndDetachedInPlace()
    {
        Transform child = MakeChild(), parent = child.parent;
        Vector3 position = child.position;
        Check.True(parent.GetChild(0) == child && child.root == parent && child.IsChildOf(parent));
        Check.Throws<VexilException>(() => parent.GetChild(1), "Transform child out of bounds");
        Check.Throws<VexilException>(() => parent.GetChild(-1));

        parent.DetachChildren();
        Check.True(child.parent == null && parent.childCount == 0);
        Check.Near(position, child.position);
    }

    public void ALoopReachesEachChildOnceWhateverItDoesToIt()
    {
        Transform nest = Spawn<Transform>(), branch = Spawn<Transform>();
        var changes = new Action<Transform>[]
        {
            bird => bird.name += "!",
            bird => { bird.parent = branch; bird.parent = nest; },
            bird => Spawn<Transform>(nest).name = "chick",
            bird => bird.parent = branch,
            bird => DestroyImmediate(bird.gameObject),
        };
        foreach (Action<Transform> change in changes)
        {
            nest.DetachChildren();
            foreach (string name in new[] { "a", "b", "c", "d" })
                Spawn<Transform>(nest).name = name;
            foreach (Transform bird in nest)
            {
                Note(bird.name);
                change(bird);
            }
            CheckNotes("a b c d");
        }
        Check.True(nest.childCount == 0 && branch.childCount == 4);
    }

    public void ReadingAndWritingMakesNoGarbage()
    {
        Transform child = MakeChild();
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 10000; i++)
        {
            child.transform.position += child.forward;
            child.Rotate(1, 2, 3);
        }
        Check.Equal(before, GC.GetAllocatedBytesForCurrentThread());
    }

    private static Transform MakeChild()
    {
        Transform parent = Spawn<Transform>(), child = Spawn<Transform>(parent);
        parent.localPosition = new Vector3(5, 0, -1);
        parent.localEulerAngles = new Vector3(40, 50, 60);
        parent.localScale = Vector3.one * 2;
        child.localPosition = Vector3.up;
        child.localRotation = Quaternion.Euler(10, 20, 30);
        child.localScale = new Vector3(1, 2, 3);
        return child;
    }

    /// <summary>The rotation worked out with plain trigonometry.</summary>
    private static Vector3 Euler(double aboutX, double aboutY, double aboutZ, Vector3 v)
    {
        double x = v.x, y = v.y, z = v.z;
        Turn(ref x, ref y, aboutZ);
        Turn(ref y, ref z, aboutX);
        Turn(ref z, ref x, aboutY);
        return new Vector3((float)x, (float)y, (float)z);
    }

    private static void Turn(ref double a, ref double b, double degrees)
    {
        double cos = Math.Cos(degrees * Math.PI / 180), sin = Math.Sin(degrees * Math.PI / 180);
        double turnedA = a * cos - b * sin;
        b = a * sin + b * cos;
        a = turnedA;
    }
}

public static class Dice
{
    private static string Roll() =>
        $"{Random.Range(0, 1000)} {Random.Range(10, 0)} {Random.Range(0f, 8388607f):F0} " +
        $"{1000 * Random.insideUnitSphere.magnitude:F0}";
}
