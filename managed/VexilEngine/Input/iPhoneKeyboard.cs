using System;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>
    /// The on-screen keyboard. Making one shows it, and a coroutine that yields it goes on once it is closed.
    /// </summary>
    public sealed class iPhoneKeyboard
    {
        internal IntPtr m_NativePtr;

        public iPhoneKeyboard(string text, iPhoneKeyboardType keyboardType, bool autocorrection, bool multiline,
            bool secure, bool alert, string textPlaceholder)
        {
            var arguments = new iPhoneKeyboard_InternalConstructorHelperArguments
            {
                text = text,
                textPlaceholder = textPlaceholder,
                keyboardType = (uint)keyboardType,
                autocorrection = Convert.ToUInt32(autocorrection),
                multiline = Convert.ToUInt32(multiline),
                secure = Convert.ToUInt32(secure),
                alert = Convert.ToUInt32(alert),
            };
            iPhoneKeyboard_InternalConstructorHelper(ref arguments);
        }

        ~iPhoneKeyboard() => Destroy();

        public static extern bool autorotateToPortrait
        {
            [MethodImpl(InternalCall)] set;
        }

        public static extern bool autorotateToPortraitUpsideDown
        {
            [MethodImpl(InternalCall)] set;
        }

        public static extern bool autorotateToLandscapeLeft
        {
            [MethodImpl(InternalCall)] set;
        }

        public static extern bool autorotateToLandscapeRight
        {
            [MethodImpl(InternalCall)] set;
        }

        public extern string text
        {
            [MethodImpl(InternalCall)] get;
        }

        /// <summary>True once the user has closed the keyboard.</summary>
        public extern bool done
        {
            [MethodImpl(InternalCall)] get;
        }

        public static iPhoneKeyboard Open(string text, iPhoneKeyboardType keyboardType, bool autocorrection,
            bool multiline, bool secure, bool alert = false, string textPlaceholder = "") =>
            new iPhoneKeyboard(text, keyboardType, autocorrection, multiline, secure, alert, textPlaceholder);

        /// <summary>
        /// Called on each repaint of a text field, without which the keyboard closes. False if that has happened. A
        /// length below zero sets no limit.
        /// </summary>
        [MethodImpl(InternalCall)]
        internal extern bool KeepForField(int maxLength);

        [MethodImpl(InternalCall)]
        private extern void iPhoneKeyboard_InternalConstructorHelper(
            ref iPhoneKeyboard_InternalConstructorHelperArguments arguments);

        [MethodImpl(InternalCall)]
        private extern void Destroy();
    }
}
