using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Makes a game object visible.</summary>
    public class Renderer : Component
    {
        internal Renderer() { }

        public extern bool enabled
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        public extern bool castShadows
        {
            [MethodImpl(InternalCall)] set;
        }

        public extern bool receiveShadows
        {
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>The first material. Reading it gives the renderer a copy of its own to change.</summary>
        public extern Material material
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        public extern Material[] materials
        {
            [MethodImpl(InternalCall)] set;
        }
    }
}
