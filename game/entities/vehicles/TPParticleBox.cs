using System.Collections;
using VexilEngine;

/// The walker's beam. It burns where the fire pad points until its gauge is empty, and then has to recharge in full.
public class TPParticleBox : MonoBehaviour
{
    const int DrainPerPass = 2;
    const float PassTime = 0.1f;
    const int RefillPerStep = 3;
    const float RefillStepTime = 0.08f;
    static readonly Vector3 BeamSize = new Vector3(2, 2, 40);
    static readonly Vector3 BeamCentre = new Vector3(0, 0, 10);

    /// On a child tagged `TPTag.Beam`, whose scale gives the beam its reach.
    public BoxCollider beamCollider;
    /// The line of particles, the glow at the muzzle and the core.
    public TPParticleEmitterD beamSwitch;
    public ParticleEmitter beamEmitter;
    public Renderer beamRenderer;
    public ParticleEmitter[] refillEmitters;
    public AudioClip emptyClip;
    public AudioClip beamSoundClip;

    public bool refilling { get; private set; }

    /// It goes out up to a pass after the fire pad is let go.
    public bool burning => beamSwitch.enabled;

    void OnEnable() => StartCoroutine(BeamLoop());

    void OnDisable()
    {
        StopAllCoroutines();
        if (!gameObject.active)
            return;
        SetBeam(false);
        if (refilling)
            SetRefilling(false);
    }

    void Update()
    {
        if (TPGameState.padBActive && !TPGameState.counterBPushActive)
            transform.Face(TPGameState.padBDirection);
    }

    void SetBeam(bool on)
    {
        beamSwitch.enabled = on;
        beamRenderer.SetShown(on);
        beamEmitter.SetEmitting(on);
        beamCollider.size = on ? BeamSize : Vector3.zero;
        beamCollider.center = on ? BeamCentre : Vector3.down * BeamSize.z;
    }

    void SetRefilling(bool on)
    {
        refilling = on;
        refillEmitters.SetEmitting(on);
        TPHud.FlashBeamGauge(false);
    }

    IEnumerator BeamLoop()
    {
        while (true)
        {
            if (TPGameState.playing && TPGameState.padBActive && TPGameState.beamCharge > 0 && !refilling)
            {
                Burn();
            }
            else
            {
                if (burning)
                    SetBeam(false);
                if (TPGameState.beamCharge <= 0 && !refilling)
                    StartCoroutine(Refill());
            }
            yield return new WaitForSeconds(PassTime);
        }
    }

    void Burn()
    {
        TPGameState.beamCharge -= DrainPerPass;
        TPHud.UpdateBeamGauge();
        TPGameState.counterItemB.bodyAnimation.PlayLoop(TPClips.Beam);
        if (burning)
            return;
        SetBeam(true);
        StopCoroutine(nameof(BeamSound));
        StartCoroutine(nameof(BeamSound));
    }

    IEnumerator BeamSound()
    {
        while (burning)
        {
            TPSoundBank.Play(beamSoundClip);
            yield return new WaitForSeconds(beamSoundClip.length);
        }
    }

    IEnumerator Refill()
    {
        TPSoundBank.Play(emptyClip);
        TPSoundBank.Play(TPSound.BeamRefill);
        if (TPInGameMenu.tutorialMode)
            TPInGameMenu.ShowMessage(TPLessonMessage.Recharge, 3.5f);
        SetRefilling(true);
        for (int step = 0; TPGameState.beamCharge < TPGameState.VehicleGaugeMax; step++)
        {
            TPGameState.beamCharge = Mathf.Min(TPGameState.beamCharge + RefillPerStep, TPGameState.VehicleGaugeMax);
            TPHud.UpdateBeamGauge();
            TPHud.FlashBeamGauge(step % 2 == 0);
            yield return new WaitForSeconds(RefillStepTime);
        }
        SetRefilling(false);
    }
}
