using VexilEngine;

/// The one object that survives level loads. It empties the framework's registries after each load and raises the
/// suspension events when the application is paused or quits.
public class TPPersistentObject : TPActor
{
    public override void OnInitialize()
    {
        if (TPDeviceSettings.persistentObject != null)
        {
            DestroyObject();
            return;
        }
        TPDeviceSettings.persistentObject = this;
        DontDestroyOnLoad(this);
    }

    public void ResetRegistries()
    {
        ClearLinks();
        TPObjectPool.ClearAll();
    }

    void OnLevelWasLoaded(int level)
    {
        Debug.Log("Loaded level " + level);
        ResetRegistries();
    }

    void OnApplicationPause(bool paused)
    {
        if (paused)
            TPDeviceSettings.RaiseSuspension();
    }

    void OnApplicationFocus(bool focused) => OnApplicationPause(!focused);

    void OnApplicationQuit() => TPDeviceSettings.RaiseSuspension();
}
