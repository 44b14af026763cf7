namespace VexilEngine
{
    /// <summary>How a keyboard is opened, as the engine reads it. The flags are 0 or 1.</summary>
    internal struct iPhoneKeyboard_InternalConstructorHelperArguments
    {
        public string text;
        public string textPlaceholder;
        public uint keyboardType;
        public uint autocorrection;
        public uint multiline;
        public uint secure;
        public uint alert;
    }
}
