using System.Collections;
using VexilEngine;

/// A charge on the ground. Each lob that lands on it makes it larger, stronger and longer-lived; it goes off when a
/// creature touches it or its fuse runs out. The object carries a trigger sphere.
public class TPParticleTarget : TPActor
{
    const float Radius = 5;
    const float BlastRadiusPerHit = 1.5f;
    const float FirstFuseTime = 2;
    const float FuseTimePerHit = 0.8f;
    const float SizePerHit = 3;
    /// Its damage after each number of hits. Further hits only relight the fuse.
    static readonly int[] PowerTable = { 0, 1, 2, 4, 6, 9 };
    static readonly Vector3 ParkPosition = new Vector3(-100, 300, -100);

    public ParticleEmitter coreEmitter;
    public ParticleEmitter haloEmitter;
    public TPParticleEmitterB burstBehaviour;

    int hits;
    bool finished = true;

    /// The hit points it takes from a creature that touches it.
    public int Power => PowerTable[Growth];

    public float LifeTime => FirstFuseTime + FuseTimePerHit * Growth;

    int Growth => Mathf.Min(hits, PowerTable.Length - 1);

    ParticleEmitter[] Emitters => new[] { coreEmitter, haloEmitter };

    protected override void OnEnable()
    {
        base.OnEnable();
        hits = 0;
        finished = false;
        Light();
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        finished = true;
        StopAllPrograms();
        Emitters.SetEmitting(false);
    }

    void OnTriggerEnter(Collider other)
    {
        if (finished)
            return;
        if (other.Tag() == TPTag.Lob)
        {
            if (++hits < PowerTable.Length)
                Debug.Log("A charge grows to " + Power);
            Light();
        }
        else if (other.Tag() == TPTag.Shelter)
        {
            StartCode(DriftProgram);
        }
        else
        {
            GetComponent<SphereCollider>().radius = Radius + BlastRadiusPerHit * hits;
            StartCoroutine(Burst(0.1f));
        }
    }

    void Light()
    {
        float growth = SizePerHit * Growth;
        coreEmitter.minSize = 3 + growth;
        coreEmitter.maxSize = 5 + growth;
        haloEmitter.minSize = haloEmitter.maxSize = 15 + growth;
        Emitters.Extinguish();
        Emitters.SetEmitting(true);
        StopCoroutine(nameof(Expire));
        StartCoroutine(nameof(Expire));
    }

    IEnumerator Expire()
    {
        yield return new WaitForSeconds(LifeTime);
        if (!finished)
            StartCoroutine(Burst(0.3f));
    }

    IEnumerator Burst(float seconds)
    {
        finished = true;
        Emitters.Extinguish();
        TPSoundBank.Play(TPSound.Spark);
        burstBehaviour.Explode(Power);
        yield return new WaitForSeconds(seconds);
        cachedTransform.position = ParkPosition;
        GetComponent<SphereCollider>().radius = Radius;
        enabled = false;
    }

    static IEnumerator DriftProgram(TPCode code)
    {
        yield return code.StartHere();
        Vector3 goal = TPGameState.shelterCentre.OnGround() + TPGround.RandomOffset(10);
        yield return code.MoveToEaseIn(goal, Random.Range(1.5f, 2.5f));
    }
}
