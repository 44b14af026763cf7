using System;
using VexilEngine;

/// Finds the level's objects by name.
public static class TPScene
{
    /// Only active objects can be found, so pooled objects stay active and switch their scripts off instead.
    public static T Find<T>(string name) where T : Component
    {
        GameObject found = GameObject.Find(name);
        Component component = found != null ? found.GetComponent(typeof(T)) : null;
        if (component == null)
            throw new InvalidOperationException("The level has no object \"" + name + "\" with a " + typeof(T).Name);
        return (T)component;
    }
}
