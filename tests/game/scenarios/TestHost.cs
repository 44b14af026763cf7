using System.Runtime.CompilerServices;
using VexilEngine;

/// The application under test. Touches are in pixels from the lower left, and scripts see them in the next frame.
public static class TestHost
{
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void Press(int finger, float x, float y);

    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void Move(int finger, float x, float y);

    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void Release(int finger);

    /// `key` is named as in the key map.
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void SetKey(string key, bool down);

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

    /// Saves the next frame as `name`.png if HALVANE_PICTURES names a folder.
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void Photograph(string name);
}
