using System.Collections;
using VexilEngine;

/// An effect that plays once each time it is enabled and then switches itself off.
public abstract class TPEffect : MonoBehaviour
{
    public ParticleEmitter[] emitters;

    protected abstract IEnumerator Play();

    protected Coroutine EmitFor(float seconds) => StartCoroutine(emitters.EmitFor(seconds));

    void OnEnable() => StartCoroutine(PlayAndRest());

    protected virtual void OnDisable()
    {
        StopAllCoroutines();
        emitters.SetEmitting(false);
    }

    IEnumerator PlayAndRest()
    {
        yield return StartCoroutine(Play());
        enabled = false;
    }
}
