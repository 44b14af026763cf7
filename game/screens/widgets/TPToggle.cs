using System;
using VexilEngine;

/// A setting with two values, shown by two pictures in the same place.
[Serializable]
public class TPToggle
{
    public GUITexture first;
    public GUITexture second;

    public GUITexture[] Pictures => new[] { first, second };

    public void Show(bool isFirst)
    {
        first.enabled = isFirst;
        second.enabled = !isFirst;
    }
}
