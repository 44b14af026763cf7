using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A text file stored as an asset.</summary>
    public class TextAsset : Object
    {
        internal TextAsset() { }

        public extern string text
        {
            [MethodImpl(InternalCall)] get;
        }

        public override string ToString() => text;
    }
}
