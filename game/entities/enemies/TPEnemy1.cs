using System.Collections;
using VexilEngine;

/// The practice drone of the tutorial. The lessons place it, any hit defeats it, and it keeps its model as a child.
public class TPEnemy1 : TPSmallEnemy
{
    /// In units per second, unless the lesson sets a speed.
    public float walkSpeed;

    protected override bool ScoresInView => false;

    /// Defeats it in a way that counts for the weapons lesson.
    public void PageDefeat()
    {
        if (defeated)
            return;
        TPInGamePage2.CountDefeat();
        Defeat();
    }

    protected override GameObject BuildPart() => gameObject;

    protected override void OnSpawn()
    {
        base.OnSpawn();
        moving = TPInGameMenu.enemiesActive;
        speed = TPInGameMenu.enemySpeedOverride ? TPInGameMenu.enemySpeed : walkSpeed;
    }

    protected override void OnContact(Collider other)
    {
        string tag = other.tag;
        if (TPTags.IsShot(tag))
        {
            PageDefeat();
            return;
        }
        if (TPTags.IsVehicle(tag) && !TPGameState.counterEngaged)
            return;
        if (tag == TPTags.Walker || tag == TPTags.Beam)
            TPInGamePage4.targetsCollected++;
        base.OnContact(other);
    }

    /// Being pulled into the dome counts for the lesson as a defeat does.
    protected override IEnumerator SlowProgram(TPCode code)
    {
        yield return StartCoroutine(PullToShelter(code));
        TPInGamePage2.CountDefeat();
    }
}
