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

        DestroyImmediate(sphere);
        Check.Throws<NullReferenceException>(() => Physics.IgnoreCollision(hero.collider, sphere));
    }

    public IEnumerator ACollisionTellsWhatWasHitAndWhere()
    {
        BoxCollider ground = Spawn<BoxCollider>();
        ground.size = new Vector3(10, 2, 10);
        ground.center = Vector3.up * -2;
        BoxCollider box = Spawn<BoxCollider>();
        box.gameObject.AddComponent<Rigidbody>();
        ContactWitness witness = box.gameObject.AddComponent<ContactWitness>();
        while (witness.landing == null)
            yield return null;

        GC.Collect();
        Collision landing = witness.landing;
        Check.True(landing.collider == ground && landing.rigidbody == null && landing.relativeVelocity.y > 3);
        Check.Equal(4, landing.contacts.Length);
        foreach (ContactPoint contact in landing.contacts)
        {
            Check.Near(-1, contact.point.y, 0.1f);
            Check.Near(Vector3.up, contact.normal);
            Check.True(contact.thisCollider == box && contact.otherCollider == ground);
        }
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
        CharacterController character = Spawn<CharacterController>();
        ContactWitness witness = character.gameObject.AddComponent<ContactWitness>();
        yield return Frames(2);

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

    private void OnTriggerEnter(Collider other) => ScriptTest.Note("enter:" + other.name);

    private void OnTriggerExit(Collider other) => ScriptTest.Note("exit:" + other.name);

    private void OnCollisionEnter(Collision collision) => landing = collision;

    private void OnControllerColliderHit(ControllerColliderHit value) => hit = value;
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
