using System;
using System.Collections;
using VexilEngine;

public class PhysicsTests : ScriptTest
{
    private GameObject hero;
    private GameObject shot;

    public IEnumerator KinematicBodiesMovedByTheirTransformsTriggerEachOther()
    {
        yield return Frames(10);
        shot.transform.position = hero.transform.position + Vector3.up * 0.9f;
        yield return Frames(3);
        CheckNotes("enter:Shot");

        hero.transform.position += Vector3.right;
        yield return Frames(3);
        CheckNotes("exit:Shot");
    }

    public void ARayAnswersTheColliderAndThePlaceWhereItMeetsThat()
    {
        Vector3 way = Vector3.down * 7, from = hero.transform.position - way, place;
        Check.Equal(hero.collider, Rays.Cast(ref from, ref way, 100, -1, out place));
        Check.Near(hero.transform.position + Vector3.up * 0.5f, place);
        Check.Equal(null, Rays.Cast(ref from, ref way, 5, -1, out place));
        Check.Equal(null, Rays.Cast(ref from, ref way, 100, ~(1 << hero.layer), out place));
    }

    public void APushAddsToTheSpeedOfABody()
    {
        Rigidbody ball = new GameObject("Ball", typeof(SphereCollider), typeof(Rigidbody)).rigidbody;
        Vector3 start = Vector3.right * 2;
        Bodies.SetVelocity(ball, ref start);
        Bodies.Push(ball, Vector3.up * 3);
        Check.Near(new Vector3(2, 3, 0), Bodies.GetVelocity(ball));
    }

    public IEnumerator AHandlerThatAsksForAnotherKindOfColliderIsSkipped()
    {
        hero.AddComponent<BoxWitness>();
        ExpectLog("OnTriggerEnter couldn't be called because the expected parameter SphereCollider doesn't match Box");
        shot.transform.position = hero.transform.position;
        yield return Frames(3);
        CheckNotes("enter:Shot");
    }

    public IEnumerator ScriptsMoveResizeAndIgnoreColliders()
    {
        var sphere = (SphereCollider)shot.collider;
        Vector3 nearby = hero.transform.position + Vector3.up * 3;
        shot.rigidbody.MovePosition(nearby);
        shot.rigidbody.MoveRotation(Quaternion.Euler(90, 0, 0));
        sphere.center = Vector3.forward;
        sphere.radius = 2;
        yield return Frames(4);
        Check.Equal(nearby, shot.transform.position);
        CheckNotes("enter:Shot");

        sphere.radius = 0;
        yield return Frames(3);
        Check.Equal(0f, sphere.radius);
        CheckNotes("exit:Shot");

        Physics.IgnoreCollision(sphere, hero.collider);
        sphere.radius = 2;
        yield return Frames(3);
        CheckNotes("");

        Physics.IgnoreCollision(sphere, hero.collider, false);
        yield return Frames(3);
        CheckNotes("enter:Shot");

        DestroyImmediate(sphere);
        Check.Throws<NullReferenceException>(() => Physics.IgnoreCollision(hero.collider, sphere));
    }

    public void ALogCallbackMayTakeAwayTheBodyThatTheEngineIsMoving()
    {
        Rigidbody body = Spawn<Rigidbody>();
        Overhear(() =>
        {
            Application.RegisterLogCallback((message, trace, type) => body.gameObject.active = false);
            body.transform.position = Vector3.up * float.NaN;
            body.MovePosition(Vector3.up);
        });
        Check.False(body.gameObject.active, "it stays active");
    }

    public IEnumerator ACollisionTellsWhatWasHitAndWhere()
    {
        BoxCollider ground = Spawn<BoxCollider>();
        ground.size = new Vector3(10, 2, 10);
        ground.center = Vector3.up * -2;
        ContactWitness floor = ground.gameObject.AddComponent<ContactWitness>();
        BoxCollider box = Spawn<BoxCollider>();
        box.gameObject.AddComponent<Rigidbody>();
        ContactWitness witness = box.gameObject.AddComponent<ContactWitness>();
        while (witness.landing == null)
            yield return null;

        GC.Collect();
        Collision landing = witness.landing;
        Check.True(landing.collider == ground && landing.rigidbody == null && landing.relativeVelocity.y > 3);
        Check.Equal(box.gameObject.rigidbody, floor.landing.rigidbody);
        Check.Equal(4, landing.contacts.Length);
        foreach (ContactPoint contact in landing.contacts)
        {
            Check.Near(-1, contact.point.y, 0.001f);
            Check.Near(Vector3.up, contact.normal);
            Check.True(contact.thisCollider == box && contact.otherCollider == ground);
        }
    }

    public IEnumerator AScriptMayAskOnlyWhetherATouchLastsOrHasEnded()
    {
        Build(-3, 3, -2, -1);
        GameObject stays = Drop(-2), leaves = Drop(2);
        var witness = stays.AddComponent<StayWitness>();
        leaves.AddComponent<LeaveWitness>();
        yield return Frames(30);
        Check.True(witness.touches);
        CheckNotes("");

        leaves.transform.position += Vector3.up;
        yield return Frames(2);
        CheckNotes("left");
    }

    public IEnumerator AnOverloadedHingeTellsItsScriptsAndIsGone()
    {
        GameObject lamp = GameObject.Find("Lamp");
        lamp.AddComponent<JointWitness>();
        yield return Frames(5);
        CheckNotes("");

        GameObject.Find("Hook").rigidbody.MovePosition(Vector3.up);
        yield return Frames(3);
        CheckNotes("broke:15:True");
        Check.True(lamp.hingeJoint == null);
    }

    public IEnumerator ACharacterIsStoppedByTheFloorAndTellsWhatItHit()
    {
        BoxCollider ground = Spawn<BoxCollider>();
        ground.size = new Vector3(10, 2, 10);
        ground.center = Vector3.up * -3;
        CharacterController deaf = Spawn<CharacterController>();
        deaf.transform.position = Vector3.right * 3;
        CharacterController character = Spawn<CharacterController>();
        ContactWitness witness = character.gameObject.AddComponent<ContactWitness>();
        yield return Frames(2);

        deaf.transform.position += Vector3.up * -50;
        character.transform.position += Vector3.up * -50;
        yield return Frames(2);
        GC.Collect();
        ControllerColliderHit hit = witness.hit;
        Check.Near(-0.92f, character.transform.position.y, 0.001f);
        Check.True(hit.controller == character && hit.collider == ground);
        Check.Near(Vector3.up * -2, hit.point);
        Check.Near(Vector3.up, hit.normal);
        Check.Near(-Vector3.up, hit.moveDirection);
        Check.Near(50, hit.moveLength, 0.001f);
    }

    public IEnumerator ACharacterWalksThroughALevelOfStairsLiftsDoorsAndTraps()
    {
        Build(-5, 5, -1, 0);
        for (int stair = 1; stair <= 5; stair++)
            Build(4.6f + stair * 0.4f, 10, 0, stair * 0.25f);
        Transform lift = Build(10, 13, 0, 1.25f);
        Build(13, 30, 0, 4.25f);
        Build(16, 16.4f, 6.5f, 9); // The lintel leaves a hand's breadth above the character.
        Transform door = Build(16.1f, 16.3f, 4.25f, 6.5f);
        Transform trap = Build(20, 21, 4.25f, 7);

        Walker walker = Spawn<Walker>();
        walker.transform.position = Vector3.up * 1.08f;
        walker.gameObject.AddComponent<CharacterController>();
        walker.trap = trap.collider;
        BoxCollider backpack = Spawn<BoxCollider>(walker.transform);
        backpack.size = new Vector3(0.3f, 1, 1);
        backpack.center = Vector3.right * -0.6f;
        yield return Walk(walker, 11.5f);
        Check.Near(new Vector3(11.5f, 2.33f, 0), walker.arrived, 0.01f);

        for (int frame = 0; frame < 100; frame++)
        {
            lift.position += Vector3.up * 0.03f;
            yield return null;
        }
        Check.Near(new Vector3(11.5f, 5.33f, 0), walker.arrived, 0.01f);

        yield return Walk(walker, 18);
        Check.Near(15.52f, walker.arrived.x, 0.01f);
        for (int frame = 0; frame < 30; frame++)
        {
            door.position += Vector3.up * 0.1f;
            yield return null;
        }
        yield return Walk(walker, 18);
        Check.Near(new Vector3(18, 5.33f, 0), walker.arrived, 0.01f);

        yield return Walk(walker, 22);
        Check.Near(new Vector3(0, 1.08f, 0), walker.arrived, 0.01f);
    }

    public IEnumerator ANewCharacterIsWhereItsStartPutsItAndWalksFromItsFirstUpdateOn()
    {
        Build(2, 3, -5, 5);
        foreach (object moment in new object[] { null, new WaitForFixedUpdate(), new WaitForEndOfFrame() })
        {
            yield return moment;
            Transform guest = new GameObject("Guest", typeof(CharacterController), typeof(Guest)).transform;
            yield return Frames(4);
            yield return new WaitForEndOfFrame();
            Check.Near(3.58f, guest.position.x, 0.01f);
            DestroyImmediate(guest.gameObject);
        }
    }

    /// Tries for as long as a free way would take.
    private Coroutine Walk(Walker walker, float goal)
    {
        walker.goal = goal;
        return Frames((int)(Math.Abs(goal - walker.arrived.x) / 0.1f) + 10);
    }

    /// A block of the level, which runs along x.
    private static Transform Build(float left, float right, float bottom, float top)
    {
        BoxCollider block = Spawn<BoxCollider>();
        block.size = new Vector3(right - left, top - bottom, 4);
        block.transform.position = new Vector3(left + right, bottom + top, 0) / 2;
        return block.transform;
    }

    private static GameObject Drop(float x)
    {
        GameObject box = Spawn<BoxCollider>().gameObject;
        box.transform.position = Vector3.right * x;
        box.AddComponent<Rigidbody>();
        return box;
    }

    private void Awake()
    {
        hero = GameObject.Find("Hero");
        shot = GameObject.Find("Shot");
        hero.AddComponent<ContactWitness>();
    }
}

public class ContactWitness : MonoBehaviour
{
    [NonSerialized]
    public Collision landing;

    [NonSerialized]
    public ControllerColliderHit hit;

    /// As a coroutine, like any other message.
    private IEnumerator OnTriggerEnter(Collider other)
    {
        yield return null;
        ScriptTest.Note("enter:" + other.name);
    }

    private void OnTriggerExit(Collider other) => ScriptTest.Note("exit:" + other.name);

    private void OnCollisionEnter(Collision collision) => landing = collision;

    private void OnControllerColliderHit(ControllerColliderHit value) => hit = value;
}

public class StayWitness : MonoBehaviour
{
    [NonSerialized]
    public bool touches;

    private void OnCollisionStay() => touches = true;
}

public class LeaveWitness : MonoBehaviour
{
    private void OnCollisionExit() => ScriptTest.Note("left");
}

/// Walks along x, falls, and starts again when it touches the trap.
public class Walker : MonoBehaviour
{
    [NonSerialized]
    public Collider trap;

    /// Where the character has come to in this frame.
    [NonSerialized]
    public Vector3 arrived;

    [NonSerialized]
    public float goal;

    private void Update() => transform.position += new Vector3(
        Mathf.Clamp(goal - transform.position.x, -0.1f, 0.1f), -0.1f, 0);

    private void LateUpdate() => arrived = transform.position;

    private void OnControllerColliderHit(ControllerColliderHit hit)
    {
        if (hit.collider != trap)
            return;
        goal = 0;
        gameObject.active = false;
        transform.position = Vector3.up * 1.08f;
        gameObject.active = true;
    }
}

/// Comes out behind a wall, and tries to get back through it.
public class Guest : MonoBehaviour
{
    private void Start() => transform.position = Vector3.right * 5;

    private void Update() => transform.position += Vector3.left;
}

public class BoxWitness : MonoBehaviour
{
    private void OnTriggerEnter(BoxCollider other) => ScriptTest.Note("box");
}

public class JointWitness : MonoBehaviour
{
    private void OnJointBreak(float force) =>
        ScriptTest.Note("broke:" + Math.Round(force) + ":" + (gameObject.hingeJoint != null));
}
