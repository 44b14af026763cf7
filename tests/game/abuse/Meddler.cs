using System.Collections;
using System.Runtime.CompilerServices;
using VexilEngine;

/// Makes random calls from inside every call that the engine makes on it.
public class Meddler : MonoBehaviour
{
    // Stored fields, for Instantiate to copy.
    public Object acquaintance;
    public GUIStyle style;
    public AnimationCurve curve;

    public static IEnumerator Linger(Component caller)
    {
        for (int step = 0; step < 3; step++)
        {
            RandomCalls.Meddle(caller, "coroutine");
            yield return RandomCalls.Anything();
        }
    }

    IEnumerator Start() => Linger(this);
    IEnumerator Linger() => Linger(this);
    void Meddle() => Act();
    void OnGUI() => RandomCalls.Meddle(this, "OnGUI", withControls: true);
    void OnRenderImage(RenderTexture source, RenderTexture destination) => Act();

    void Awake()
    {
        RandomCalls.Keep(style, curve);
        acquaintance = RandomCalls.Anything() as Object;
        Act();
    }

    void OnEnable() => Act();
    void OnDisable() => Act();
    void OnDestroy() => Act();
    void Update() => Act();
    void FixedUpdate() => Act();
    void LateUpdate() => Act();
    void OnBecameVisible() => Act();
    void OnBecameInvisible() => Act();
    void OnWillRenderObject() => Act();
    void OnRenderObject() => Act();
    void OnPreCull() => Act();
    void OnPreRender() => Act();
    void OnPostRender() => Act();
    void OnCollisionEnter() => Act();
    void OnCollisionStay() => Act();
    void OnCollisionExit() => Act();
    void OnTriggerEnter() => Act();
    void OnTriggerStay() => Act();
    void OnTriggerExit() => Act();
    void OnJointBreak() => Act();
    void OnParticleCollision() => Act();
    void OnControllerColliderHit() => Act();
    void OnLevelWasLoaded() => Act();
    void OnApplicationPause() => Act();
    void OnApplicationFocus() => Act();
    void OnApplicationQuit() => Act();

    void TakeNumber(int number) => Act();
    void TakePoint(Vector3 point) => Act();
    void TakeReference(ref float number) => Act();
    void TakeAny<T>(T value) => Act();

    public abstract class Abstract : Meddler { }

    public class Generic<T> : Meddler { }

    [RequiredComponents(typeof(Rigidbody), typeof(Meddler), typeof(Demanding))]
    public class Demanding : Meddler { }

    public class Throwing : Meddler
    {
        Throwing()
        {
            Act("constructor");
            throw new System.InvalidOperationException();
        }
    }

    void Act([CallerMemberName] string callback = null) => RandomCalls.Meddle(this, callback);
}
