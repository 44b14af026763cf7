using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A component that can be switched on and off.</summary>
    public class Behaviour : Component
    {
        internal Behaviour() { }

        public extern bool enabled
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }
    }
}
