using VexilEngine;

/// What the game's objects load from the resources, by path.
public static class TPResources
{
    /// The model prefabs are named after the objects that wear them.
    public static GameObject Model(string name) => (GameObject)Resources.Load("Models/" + name);

    public static AudioClip Sound(TPSound sound) => (AudioClip)Resources.Load("Sounds/" + sound);
}
