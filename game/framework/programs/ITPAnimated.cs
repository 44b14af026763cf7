/// Anything whose visible state is changed through a code target: a game object, a program handle or a code driver.
/// All of them offer the operations of `TPImmediateOperations`.
public interface ITPAnimated
{
    TPCodeTarget Target { get; }
}
