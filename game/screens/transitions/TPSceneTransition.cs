using System.Collections;
using VexilEngine;

/// Leaves the waiting picture up for a moment, then loads the stage.
public class TPSceneTransition : MonoBehaviour
{
    /// In seconds.
    const float TransitionDelay = 2;

    IEnumerator Start()
    {
        yield return new WaitForSeconds(TransitionDelay);
        Application.LoadLevel(TPLevels.Stage);
    }
}
