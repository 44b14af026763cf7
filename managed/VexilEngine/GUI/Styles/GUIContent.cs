using System;

namespace VexilEngine
{
    /// <summary>What a control shows.</summary>
    public sealed class GUIContent
    {
        public static readonly GUIContent none = new GUIContent();

        private static readonly GUIContent scratchText = new GUIContent();
        private static readonly GUIContent scratchImage = new GUIContent();
        private static readonly GUIContent scratchTextAndImage = new GUIContent();

        public GUIContent() { }

        public GUIContent(string text) => this.text = text;

        public GUIContent(Texture image) => this.image = image;

        public string text { get; set; } = "";

        public Texture image { get; set; }

        public string tooltip { get; set; } = "";

        internal int hash => string.IsNullOrEmpty(text) ? 0 : unchecked(text.GetHashCode() * 37);

        /// <summary>A shared content that the next call overwrites, so that controls make no garbage.</summary>
        internal static GUIContent Temp(string text)
        {
            scratchText.text = text;
            return scratchText;
        }

        internal static GUIContent Temp(Texture image)
        {
            scratchImage.image = image;
            return scratchImage;
        }

        internal static GUIContent Temp(string text, Texture image)
        {
            scratchTextAndImage.text = text;
            scratchTextAndImage.image = image;
            return scratchTextAndImage;
        }

        internal static GUIContent[] Temp(string[] texts) => Array.ConvertAll(texts, text => new GUIContent(text));

        internal static GUIContent[] Temp(Texture[] images) => Array.ConvertAll(images, image => new GUIContent(image));
    }
}
