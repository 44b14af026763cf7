/// What the player is steering.
public enum TPCounterMode
{
    OnFoot = 1,
    /// Counter item B.
    Walker = 2,
    /// Counter item A.
    Skimmer = 3,
    /// On foot, carrying the rocket launcher.
    Launcher = 4,
}
