using System.Collections;
using VexilEngine;

/// Sparks that crackle along a ray: every so often they are scattered anew, in another picture.
public class TPParticleEmitterF : MonoBehaviour
{
    const string MainTexture = "_MainTex";
    const float UnitsPerStep = 10;

    /// They lie along its forward axis.
    public Transform origin;
    public Texture[] textures;
    public int count = 100;
    /// In steps; exclusive.
    public int maxDistance = 10;
    /// The bounds of a spark's life in seconds, of its size, and of the seconds between two scatterings.
    public float energyMin;
    public float energyMax;
    public int sizeA = 30;
    public int sizeB = 10;
    public float waitMin = 0.5f;
    public float waitMax = 2;

    void OnEnable()
    {
        renderer.material.color = TPPictures.Plain;
        renderer.enabled = true;
        StartCoroutine(Scatter(particleEmitter.EmitAtOnce(count)));
    }

    void OnDisable()
    {
        StopAllCoroutines();
        renderer.SetShown(false);
    }

    IEnumerator Scatter(Particle[] sparks)
    {
        while (true)
        {
            renderer.material.SetTexture(MainTexture, textures[Random.Range(0, textures.Length)]);
            for (int i = 0; i < sparks.Length; i++)
            {
                sparks[i].position = origin.position + origin.forward * (Random.Range(1, maxDistance) * UnitsPerStep);
                sparks[i].energy = Random.Range(energyMin, energyMax);
                sparks[i].size = Random.Range(sizeA, sizeB);
            }
            particleEmitter.particles = sparks;
            yield return new WaitForSeconds(Random.Range(waitMin, waitMax));
        }
    }
}
