using System.Collections;
using VexilEngine;

/// Makes random calls from inside every call that the engine makes on it.
public class Meddler : MonoBehaviour
{
    public static IEnumerator Linger(Component caller)
    {
        for (int step = 0; step < 3; step++)
        {
            RandomCalls.Meddle(caller);
            yield return RandomCalls.Yield();
        }
    }

    IEnumerator Start() => Linger(this);
    void Meddle() => RandomCalls.Meddle(this);
    void OnGUI() => RandomCalls.Meddle(this, withControls: true);
    void OnRenderImage(RenderTexture source, RenderTexture destination) => Meddle();

    void Awake() => Meddle();
    void OnEnable() => Meddle();
    void OnDisable() => Meddle();
    void OnDestroy() => Meddle();
    void Update() => Meddle();
    void FixedUpdate() => Meddle();
    void LateUpdate() => Meddle();
    void OnBecameVisible() => Meddle();
    void OnBecameInvisible() => Meddle();
    void OnWillRenderObject() => Meddle();
    void OnRenderObject() => Meddle();
    void OnPreCull() => Meddle();
    void OnPreRender() => Meddle();
    void OnPostRender() => Meddle();
    void OnCollisionEnter() => Meddle();
    void OnCollisionStay() => Meddle();
    void OnCollisionExit() => Meddle();
    void OnTriggerEnter() => Meddle();
    void OnTriggerStay() => Meddle();
    void OnTriggerExit() => Meddle();
    void OnJointBreak() => Meddle();
    void OnParticleCollision() => Meddle();
    void OnLevelWasLoaded() => Meddle();
}
