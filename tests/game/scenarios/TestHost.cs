using System.Runtime.CompilerServices;
using VexilEngine;

/// What only tests of Halvane do with the application. Points are in pixels from the lower left.
public static class TestHost
{
    /// Works the left mouse button, or the right one, with the cursor at this point.
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void SetMouseButton(bool left, float x, float y, bool down);

    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void MoveCursor(float x, float y);

    /// Starts a new recording of the mixed sound.
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void Listen();

    /// The sum of the recording's squared samples.
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern float HeardEnergy();

    /// The recording's largest sample; the mixer clips at 1.
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern float HeardPeak();

    /// The scores that the social service has on file, each as "leaderboard:score", with blanks between.
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern string SubmittedScores();

    /// The numbers of the achievements that it has on file, ascending, with blanks between.
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern string UnlockedAchievements();

    /// The address that the browser was last asked to open.
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern string OpenedAddress();

    /// From now on the service answers every question with no.
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void GoOffline();

    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern bool IsPlaying(Animation animation, string clip);

    /// Prefabs and inactive objects too.
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern GameObject[] AllGameObjects();

    /// From now on the camera draws nothing in the level, but objects still come into its view and leave it.
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void OnlyCull(Camera camera);
}
