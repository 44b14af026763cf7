namespace VexilEngine
{
    /// <summary>Keeps a game object in step across the network.</summary>
    public sealed class NetworkView : Behaviour
    {
        private NetworkView() { }
    }
}
