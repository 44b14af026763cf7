using VexilEngine;

/// Walks the warden on the same object toward a goal for as long as it is enabled.
public abstract class TPGuardMover : MonoBehaviour
{
    protected TPEnemy5 owner;

    protected abstract Transform Goal { get; }

    void Awake() => owner = GetComponent<TPEnemy5>();

    void OnEnable() => owner.PlayWalk();

    void Update()
    {
        if (!owner.ready)
            return;
        transform.TurnToward(Goal.position, owner.Kind.turnRate);
        transform.Advance(owner.Kind.speed);
    }
}
