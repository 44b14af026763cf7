/// An actor that notes the hooks it gets, each after its name.
public class Witness : TPActor
{
    public override void OnDestroying() => Note("destroying");
    public override void OnTakeFromPool(object argument) => Note(IsEnabled() ? argument : "taken while inactive");
    public override void OnReturnToPool() => Note("returned");
    public override void OnDisabledUnpooled() => Note("unpooled");

    void Note(object what) => ScriptTest.Note(name + ":" + what);
}
