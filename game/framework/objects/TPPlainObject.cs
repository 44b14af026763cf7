/// A game object that is ready for programs when it wakes but is no actor, so `DestroyChildActors` spares it.
public class TPPlainObject : TPObjectSuper
{
    protected virtual void Awake()
    {
        SetUpTarget(TPColorKind.ColorKindRenderer);
        OnInitialize();
    }
}
