using System;
using System.IO;
using System.Runtime.CompilerServices;
using System.Text;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Carries what scripts write to the console over to the engine's console.</summary>
    internal sealed class VexilLogWriter : TextWriter
    {
        public override Encoding Encoding => Encoding.UTF8;

        public static void Init() => Console.SetOut(new VexilLogWriter());

        public override void Write(char value) => WriteStringToVexilLog(value.ToString());

        public override void Write(string s) => WriteStringToVexilLog(s);

        [MethodImpl(InternalCall)]
        private static extern void WriteStringToVexilLog(string s);
    }
}
