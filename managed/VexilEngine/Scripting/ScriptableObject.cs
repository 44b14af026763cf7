using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>The base of scripts that are assets and belong to no game object.</summary>
    public class ScriptableObject : Object
    {
        [MethodImpl(InternalCall)]
        public extern ScriptableObject();
    }
}
