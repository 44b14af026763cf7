using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>The playback of one clip on one <see cref="Animation"/>.</summary>
    public sealed class AnimationState : NativeReference
    {
        private AnimationState() { }

        /// <summary>1 is the clip's own pace; negative plays backwards.</summary>
        public extern float speed
        {
            [MethodImpl(InternalCall)] set;
        }
    }
}
