using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>
    /// Plays clips from the position of its game object. It also plays its clip by itself whenever it becomes active,
    /// unless the level says "playOnAwake: false" or a script stops it in that frame.
    /// </summary>
    public sealed class AudioSource : Behaviour
    {
        private AudioSource() { }

        /// <summary>Another one ends what Play has started, or what still waits for its start.</summary>
        public extern AudioClip clip
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>
        /// From 0 to 1. To mute a source, set it to 0: switching the source off only ends what it is playing.
        /// All sounds together have none: for a menu's slider, let each script multiply its own by one that they share.
        /// </summary>
        public extern float volume
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>
        /// How fast its sounds play: 2 is an octave higher, and 0 holds them, and also what still waits for its start.
        /// Below 0 they go backwards, and Play starts at the clip's end; but one with "stream: 1" stands still.
        /// </summary>
        public extern float pitch
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        public extern bool loop
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>
        /// Whether the clip plays or waits for its start. Those of PlayOneShot do not count. What plays by itself does so only
        /// after OnEnable: a coroutine that begins there and waits for the end needs a "yield return null" first.
        /// </summary>
        public extern bool isPlaying
        {
            [MethodImpl(InternalCall)] get;
        }

        /// <summary>
        /// Starts the clip anew, after a delay that is counted in samples at 44,100 Hz. The delays of all that is played
        /// in a frame count from the same moment. What this source was playing, or had still to start, ends.
        /// </summary>
        [MethodImpl(InternalCall)]
        public extern void Play(ulong delay = 0);

        /// <summary>
        /// Plays a clip once, mixed with whatever the source is playing. Like all that it plays, the clip follows the
        /// source's volume and pitch, and ends early when the game object is switched off or destroyed. It starts at
        /// once, but what Play starts waits for all scripts of the frame.
        /// </summary>
        [MethodImpl(InternalCall)]
        public extern void PlayOneShot(AudioClip clip, float volumeScale = 1f);

        public void Stop() => INTERNAL_CALL_Stop(this);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_Stop(AudioSource self);
    }
}
