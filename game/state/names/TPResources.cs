using VexilEngine;

/// What the game's objects load from the resources, by path.
public static class TPResources
{
    /// The model prefabs are named after the objects that wear them.
    public static GameObject Model(string name) => (GameObject)Load("Models/" + name);

    public static AudioClip Sound(TPSound sound) => (AudioClip)Load("Sounds/" + sound);

    static Object Load(string path)
    {
        Object resource = Resources.Load(path);
        if (resource == null)
            Debug.LogError(path + " is missing among the resources of project.yaml");
        return resource;
    }
}
