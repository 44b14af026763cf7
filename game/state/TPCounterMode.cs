/// What the player is steering.
public enum TPCounterMode
{
    OnFoot = 1,
    Walker = 2,
    Skimmer = 3,
    /// On foot, carrying the rocket launcher.
    Launcher = 4,
}
