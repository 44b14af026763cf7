using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A sound, stored as an asset.</summary>
    public sealed class AudioClip : Object
    {
        private AudioClip() { }

        /// <summary>In seconds.</summary>
        public extern float length
        {
            [MethodImpl(InternalCall)] get;
        }
    }
}
