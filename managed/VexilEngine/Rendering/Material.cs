using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A shader with values for its properties.</summary>
    public sealed class Material : Object
    {
        private const string MainColor = "_Color";

        private Material() { }

        public Color color
        {
            get => GetColor(MainColor);
            set => SetColor(MainColor, value);
        }

        [MethodImpl(InternalCall)]
        public extern Color GetColor(string propertyName);

        public void SetColor(string propertyName, Color color) => INTERNAL_CALL_SetColor(this, propertyName, ref color);

        [MethodImpl(InternalCall)]
        public extern void SetTexture(string propertyName, Texture texture);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_SetColor(Material self, string propertyName, ref Color color);
    }
}
