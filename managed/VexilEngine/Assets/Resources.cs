using System;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Assets that are loaded by path. Paths ignore case.</summary>
    public static class Resources
    {
        public static Object Load(string path) => Load(path, typeof(Object));

        /// <summary>
        /// The first asset of that type under the path, or a prefab's component of that type; else null.
        /// </summary>
        [MethodImpl(InternalCall)]
        public static extern Object Load(string path, Type systemTypeInstance);

        /// <summary>Starts unloading the assets that nothing refers to.</summary>
        [MethodImpl(InternalCall)]
        public static extern AsyncOperation UnloadUnusedAssets();
    }
}
