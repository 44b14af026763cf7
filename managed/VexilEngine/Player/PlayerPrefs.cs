using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Numbers and texts that are kept from one run to the next.</summary>
    public static class PlayerPrefs
    {
        public static void SetInt(string key, int value) => CheckStored(TrySetInt(key, value));

        public static void SetFloat(string key, float value) => CheckStored(TrySetFloat(key, value));

        public static void SetString(string key, string value) => CheckStored(TrySetSetString(key, value));

        [MethodImpl(InternalCall)]
        public static extern int GetInt(string key, int defaultValue = 0);

        [MethodImpl(InternalCall)]
        public static extern float GetFloat(string key, float defaultValue = 0f);

        [MethodImpl(InternalCall)]
        public static extern string GetString(string key, string defaultValue = "");

        [MethodImpl(InternalCall)]
        public static extern bool HasKey(string key);

        [MethodImpl(InternalCall)]
        public static extern void DeleteKey(string key);

        private static void CheckStored(bool stored)
        {
            if (!stored)
                throw new PlayerPrefsException("Could not store the preference value.");
        }

        [MethodImpl(InternalCall)]
        private static extern bool TrySetInt(string key, int value);

        [MethodImpl(InternalCall)]
        private static extern bool TrySetFloat(string key, float value);

        [MethodImpl(InternalCall)]
        private static extern bool TrySetSetString(string key, string value);
    }
}
