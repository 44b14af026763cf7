using VexilEngine;

/// What the game's objects load from the resources, by path.
public static class TPResources
{
    /// The model prefabs are named after the tag of the object that wears them.
    public static GameObject Model(string tag) => (GameObject)Resources.Load("Models/" + tag);

    public static AudioClip Sound(TPSound sound) => (AudioClip)Resources.Load("Sounds/" + sound);
}
