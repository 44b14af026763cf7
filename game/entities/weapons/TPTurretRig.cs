using VexilEngine;

/// Carries the turrets. It is a child of the hero, but stays above his vehicle while he waits below the stage.
public class TPTurretRig : MonoBehaviour
{
    float height;

    void Awake() => height = transform.localPosition.y;

    void LateUpdate() => transform.position = TPStageDirector.target.position + Vector3.up * height;
}
