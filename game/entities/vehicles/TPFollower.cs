using VexilEngine;

/// The walker's legs. It walks where the move pad points and faces that way, unless the beam is being aimed or still burns.
public class TPFollower : MonoBehaviour
{
    /// The walker's shadow.
    public Transform marker;

    void Update()
    {
        if (!TPGameState.counterBPushActive)
            Walk();
        TPCameraZoom.Follow(transform, transform);
        marker.PlaceUnder(transform.position);
    }

    void Walk()
    {
        if (!TPGameState.padBActive && !GetComponent<TPParticleBox>().burning)
        {
            transform.Face(TPGameState.padADirection);
            TPGameState.counterItemB.bodyAnimation.PlayLoop(TPGameState.padAActive ? TPClips.Walk : TPClips.Idle);
        }
        if (TPGameState.padAActive)
            transform.position += TPGameState.padADirection * (TPGameState.walkerSpeed * Time.deltaTime);
    }
}
