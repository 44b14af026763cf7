using VexilEngine;

/// The keys of one object of the suspended game: a prefix, the name of a field and, for pooled objects, the slot
/// number, as in "Enemy6X12".
public sealed class TPSavedObject
{
    /// The fields that most objects have.
    public const string Active = "Active";
    public const string X = "X";
    public const string Z = "Z";
    public const string RotY = "RotY";
    /// Hit points or time left.
    public const string Value = "Value";
    /// Of a vehicle: 1 while it waits to be boarded, otherwise 2.
    public const string State = "State";
    /// Of a spire: the gauge points it has taken. Missing in older games.
    public const string Drained = "Drained";
    /// Of a pool of creatures: an entry of its ring of free slots, and the ring's head and tail.
    public const string Data = "Data";
    public const string CountA = "CountA";
    public const string CountB = "CountB";

    /// Nothing stands farther out than this; a place beyond it is damage to the store.
    const float FarthestPlace = 2000;

    public static readonly TPSavedObject Player = new TPSavedObject("SavedPlayer");
    public static readonly TPSavedObject Skimmer = new TPSavedObject("SavedCounterA");
    public static readonly TPSavedObject Walker = new TPSavedObject("SavedCounterB");
    public static readonly TPSavedObject Dome = new TPSavedObject("SavedProp");

    readonly string prefix;
    readonly string slot;

    public TPSavedObject(string prefix)
    {
        this.prefix = prefix;
        slot = "";
    }

    public TPSavedObject(string prefix, int slot)
    {
        this.prefix = prefix;
        this.slot = TPSaveKeys.Indexed("", slot);
    }

    public int this[string field]
    {
        get { return PlayerPrefs.GetInt(Key(field)); }
        set { PlayerPrefs.SetInt(Key(field), value); }
    }

    public bool IsActive
    {
        get { return this[Active] == 1; }
        set { this[Active] = value ? 1 : 0; }
    }

    public string Key(string field) => prefix + field + slot;

    /// Heights are not kept.
    public void SavePlace(Transform transform)
    {
        PlayerPrefs.SetFloat(Key(X), transform.position.x);
        PlayerPrefs.SetFloat(Key(Z), transform.position.z);
    }

    public Vector3 PlaceAt(float height) => new Vector3(ReadCoordinate(X), height, ReadCoordinate(Z));

    /// The heading is kept as the y of the rotation quaternion and restored as that many half turns. That is only
    /// roughly the saved heading, but it is what stored games hold.
    public void SavePose(Transform transform)
    {
        SavePlace(transform);
        PlayerPrefs.SetFloat(Key(RotY), transform.rotation.y);
    }

    /// Puts the object on the ground.
    public void RestorePose(Transform transform)
    {
        transform.position = PlaceAt(0);
        transform.Rotate(Vector3.up, TPSaveKeys.ReadFloat(Key(RotY), -1, 1) * 180);
    }

    public void Delete(params string[] fields)
    {
        foreach (string field in fields)
            PlayerPrefs.DeleteKey(Key(field));
    }

    float ReadCoordinate(string field) => TPSaveKeys.ReadFloat(Key(field), -FarthestPlace, FarthestPlace);
}
