using System;
using System.Collections;
using VexilEngine;

/// The practice drone of the tutorial. The lessons place it, any hit defeats it, and it keeps its model as a child.
public class TPEnemy1 : TPSmallEnemy
{
    /// In units per second, unless the lesson sets a speed.
    public float walkSpeed;

    /// A shot or the flare has defeated it, or the dome has drawn it in.
    public event Action Beaten;
    /// The walker or its beam has struck it.
    public event Action Trampled;

    protected override bool ScoresInView => false;

    /// Defeats it in a way that counts for the weapons lesson.
    public void PageDefeat()
    {
        if (defeated)
            return;
        Beaten?.Invoke();
        Defeat();
    }

    protected override GameObject BuildPart() => gameObject;

    protected override void OnSpawn()
    {
        base.OnSpawn();
        resting = !TPInGameMenu.enemiesActive;
        speed = TPInGameMenu.enemySpeedOverride ? TPInGameMenu.enemySpeed : walkSpeed;
    }

    protected override void OnContact(Collider other)
    {
        TPTag tag = other.Tag();
        if (tag.IsShot())
        {
            PageDefeat();
            return;
        }
        if (tag.IsVehicle() && !TPGameState.counterEngaged)
            return;
        if (tag == TPTag.Walker || tag == TPTag.Beam)
            Trampled?.Invoke();
        base.OnContact(other);
    }

    protected override IEnumerator SlowProgram(TPCode code)
    {
        yield return StartCoroutine(PullToDome(code));
        Beaten?.Invoke();
    }
}
