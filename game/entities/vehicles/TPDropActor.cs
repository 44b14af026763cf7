using System.Collections;
using VexilEngine;

/// Drops the vehicle on the same object out of the sky beside the hero.
public abstract class TPDropActor : TPActor
{
    const float DropHeight = 100;
    const float DropDistance = 60;
    /// Within this distance of the camera's limit the side is left to chance.
    const float UndecidedZone = 30;

    /// The column of light in which it comes down.
    public TPRendererToggleB dropBehaviour;

    protected virtual void OnLanded() { }

    protected override void OnEnable()
    {
        base.OnEnable();
        TPHud.StartNotice(TPNotice.Delivery, 2.5f);
        StartCode(DropProgram);
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        StopAllPrograms();
    }

    /// Ahead and to the right of him, unless that would be off the stage.
    static float Beside(float coordinate)
    {
        float pastEdge = coordinate - TPCameraZoom.edgeX;
        if (Mathf.Abs(pastEdge) <= UndecidedZone)
            return coordinate + Random.Range(-20, 20);
        return coordinate + (pastEdge > 0 ? -DropDistance : DropDistance);
    }

    IEnumerator DropProgram(TPCode code)
    {
        Vector3 hero = TPGameState.heroTransform.position;
        var start = new Vector3(Beside(hero.x), DropHeight, Beside(hero.z));
        Debug.Log($"The {name} comes down {start.x - hero.x} across from the hero and {start.z - hero.z} ahead");
        dropBehaviour.StrikeAbove(start);
        code.SetLocalPosition(start);
        yield return code.MoveByEaseIn(Vector3.down * DropHeight, 1);
        OnLanded();
        enabled = false;
    }
}
