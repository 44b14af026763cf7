using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>
    /// Plays clips from the position of its game object. One of a level also plays by itself whenever it becomes active,
    /// unless the level says "playOnAwake: false" or a script stops it as it awakens. One that a script adds waits for
    /// Play.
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
        /// How fast its sounds play: 2 is an octave higher, and 0 holds them, and also what still waits for its start. Any
        /// other pitch leaves that start where it was. Below 0 they go backwards, and Play starts at the clip's end; but
        /// one with "stream: 1" stands still.
        /// To jump five seconds back in a recording, set the volume to 0 and the pitch to -10 for half a second. If that
        /// takes it past its beginning, it has ended: Play it again. A recording at 44,100 Hz gets no faster than 16, and a
        /// level can set no more than 3.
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
        /// Starts the clip after a delay that is counted in samples at 44,100 Hz. What is to follow a clip without a gap
        /// is played in the same frame, by another source, and (ulong)(clip.length * 44100) later: what this source
        /// was playing, or had still to start, ends at once.
        /// For a sentence of many pieces, add up these whole numbers: from a sum of seconds, some pieces tick as they join.
        /// A drum that is played when its time has come gallops, since that waits for a frame. For an even beat play each
        /// stroke a tenth of a second ahead, by several sources in turn: Play((ulong)((next - Time.time) * 44100)).
        /// On a slow or busy machine it still wavers. Strokes that are played in one frame are even there, too: so play a
        /// whole bar at once, each stroke by a source of its own.
        /// In slow motion, divide that time by the Time.timeScale that you have set, or the strokes come early and gallop.
        /// Layers of music that come and go stay together if all are played in one frame, the silent ones at volume 0.
        /// </summary>
        [MethodImpl(InternalCall)]
        public extern void Play(ulong delay = 0);

        /// <summary>
        /// Plays a clip once, mixed with whatever the source is playing. Like all that it plays, the clip follows the
        /// source's volume and pitch, and ends early when the game object is switched off or destroyed.
        /// It starts at once, but what Play starts waits for all scripts of the frame. So if a level takes long to start, a
        /// loop that is to follow an ignition joins it only if two sources Play them.
        /// </summary>
        [MethodImpl(InternalCall)]
        public extern void PlayOneShot(AudioClip clip, float volumeScale = 1f);

        public void Stop() => INTERNAL_CALL_Stop(this);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_Stop(AudioSource self);
    }
}
