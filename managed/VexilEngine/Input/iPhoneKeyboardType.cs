namespace VexilEngine
{
    /// <summary>The set of keys that the on-screen keyboard offers.</summary>
    public enum iPhoneKeyboardType
    {
        Default = 0,
        ASCIICapable = 1,
        NumbersAndPunctuation = 2,
        URL = 3,
        NumberPad = 4,
        PhonePad = 5,
        NamePhonePad = 6,
        EmailAddress = 7,
    }
}
