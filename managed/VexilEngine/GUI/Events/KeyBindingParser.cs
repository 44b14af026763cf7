using System;
using System.Collections.Generic;

namespace VexilEngine
{
    /// <summary>Reads the key-binding texts of <see cref="Event.KeyboardEvent"/>.</summary>
    internal static class KeyBindingParser
    {
        // In the order of the modifier bits.
        private const string Prefixes = "#^&%";

        // In the order of the keypad's key codes.
        private const string KeypadCharacters = "0123456789./*-+\n=";

        private static readonly Dictionary<string, KeyCode> SpecialKeys = MakeSpecialKeys();

        public static Event Parse(string binding)
        {
            var result = new Event { type = EventType.KeyDown };
            if (string.IsNullOrEmpty(binding))
                return result;

            // The last character always belongs to the key, so "^#" is control with the hash key.
            int start = 0;
            for (; start < binding.Length - 1 && Prefixes.IndexOf(binding[start]) >= 0; start++)
                result.modifiers |= (EventModifiers)(1 << Prefixes.IndexOf(binding[start]));

            string name = binding.Substring(start).ToLowerInvariant();
            if (SpecialKeys.TryGetValue(name, out KeyCode code))
            {
                result.keyCode = code;
                result.character = CharacterOf(code);
            }
            else if (name.Length == 1)
            {
                result.keyCode = (KeyCode)name[0];
                result.character = result.modifiers == EventModifiers.None ? name[0] : '\0';
            }
            else
            {
                result.keyCode = (KeyCode)Enum.Parse(typeof(KeyCode), name, true);
            }
            return result;
        }

        private static char CharacterOf(KeyCode code)
        {
            if (code >= KeyCode.Keypad0 && code <= KeyCode.KeypadEquals)
                return KeypadCharacters[code - KeyCode.Keypad0];
            if (code == KeyCode.Return)
                return '\n';
            return code == KeyCode.Space ? ' ' : '\0';
        }

        private static Dictionary<string, KeyCode> MakeSpecialKeys()
        {
            var keys = new Dictionary<string, KeyCode>
            {
                ["up"] = KeyCode.UpArrow,
                ["down"] = KeyCode.DownArrow,
                ["left"] = KeyCode.LeftArrow,
                ["right"] = KeyCode.RightArrow,
                ["insert"] = KeyCode.Insert,
                ["home"] = KeyCode.Home,
                ["end"] = KeyCode.End,
                ["pgup"] = KeyCode.PageUp,
                ["page up"] = KeyCode.PageUp,
                ["pgdown"] = KeyCode.PageDown,
                ["page down"] = KeyCode.PageDown,
                ["backspace"] = KeyCode.Backspace,
                ["delete"] = KeyCode.Delete,
                ["tab"] = KeyCode.Tab,
                ["escape"] = KeyCode.Escape,
                ["return"] = KeyCode.Return,
                ["space"] = KeyCode.Space,
            };
            for (KeyCode code = KeyCode.Keypad0; code <= KeyCode.KeypadEquals; code++)
                keys[code == KeyCode.KeypadEnter ? "[enter]" : $"[{CharacterOf(code)}]"] = code;
            for (KeyCode code = KeyCode.F1; code <= KeyCode.F15; code++)
                keys["f" + (code - KeyCode.F1 + 1)] = code;
            return keys;
        }
    }
}
