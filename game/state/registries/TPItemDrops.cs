using VexilEngine;

/// Holds the items that defeats and spires leave on the stage, decides by chance whether one drops, and keeps them
/// in a suspended game. The tutorial does without it.
public class TPItemDrops : MonoBehaviour
{
    const float DropHeight = 5;
    /// The chance of a launcher starts here and rises with every miss.
    const float DropChanceBBase = 0.18f;
    const float DropChanceBStep = 0.025f;
    /// The most launchers lying about or carried.
    const int DropBLimit = 3;

    /// The items of one kind and the prefix of their keys.
    public sealed class Group
    {
        readonly string objectName;
        readonly string keyPrefix;
        readonly int size;
        TPObjectRing<TPPickup> items = new TPObjectRing<TPPickup>();

        public Group(string objectName, string keyPrefix, int size)
        {
            this.objectName = objectName;
            this.keyPrefix = keyPrefix;
            this.size = size;
        }

        public int InPlay => items.ActiveCount;

        /// Null when every item of the kind is out already.
        public TPPickup Drop(Vector3 position) => items.LaunchFree(position.AtHeight(DropHeight));

        public void FindItems() => items = new TPObjectRing<TPPickup>(objectName, size);

        public void Save()
        {
            for (int slot = 0; slot < size; slot++)
            {
                var saved = new TPSavedObject(keyPrefix, slot);
                saved.IsActive = items[slot].enabled;
                if (items[slot].enabled)
                    items[slot].Save(saved);
            }
        }

        public void Restore()
        {
            for (int slot = 0; slot < size; slot++)
            {
                var saved = new TPSavedObject(keyPrefix, slot);
                if (saved.IsActive)
                    items[slot].Restore(saved, DropHeight);
            }
        }

        public void ClearSaved()
        {
            for (int slot = 0; slot < size; slot++)
                new TPSavedObject(keyPrefix, slot).Delete(TPSavedObject.Active, TPSavedObject.X, TPSavedObject.Z);
        }
    }

    public static readonly Group cogs = new Group(TPObjectNames.CogPickup, "DropA", 9);
    public static readonly Group domes = new Group(TPObjectNames.DomePickup, "DropB", 6);
    public static readonly Group flares = new Group(TPObjectNames.FlarePickup, "DropC", 6);
    public static readonly Group hearts = new Group(TPObjectNames.HeartPickup, "DropD", 6);
    public static readonly Group launchers = new Group(TPObjectNames.LauncherPickup, "DropE", 3);
    /// By `TPDefeatGroup`: what is added to the drop chance until the next cog drops.
    public static readonly float[] dropBonus = new float[TPDefeatRecords.GroupCount];

    static readonly Group[] groups = { cogs, domes, flares, hearts, launchers };

    /// The chance that the next hive leaves a launcher.
    public static float dropChanceB { get; private set; } = DropChanceBBase;

    /// Cogs held or lying about.
    public static int CogsAbout => TPGameState.dropCount + cogs.InPlay;

    public static bool BelowDropLimit => !TPInGameMenu.tutorialMode && CogsAbout < TPGameState.tuning.dropLimit;

    /// Launchers lying about or carried.
    static int dropBCount => launchers.InPlay + (TPGameState.counterMode == TPCounterMode.Launcher ? 1 : 0);

    /// Drops a cog by chance.
    public static void DropItem(Vector3 position, float chance)
    {
        if (Random.Range(0f, 1f) < chance && cogs.Drop(position) != null)
            System.Array.Clear(dropBonus, 0, dropBonus.Length);
    }

    /// Drops a launcher by chance, unless there are enough of them.
    public static void DropItemB(Vector3 position)
    {
        if (dropBCount >= DropBLimit)
            return;
        bool lucky = Random.Range(0f, 1f) < dropChanceB;
        dropChanceB = lucky ? DropChanceBBase : dropChanceB + DropChanceBStep;
        if (lucky)
            launchers.Drop(position);
    }

    /// Drops a cog for certain.
    public static void DropItemC(Vector3 position) => cogs.Drop(position);

    public static void SaveState()
    {
        foreach (Group group in groups)
            group.Save();
        PlayerPrefs.SetInt(TPSaveKeys.SavedDropsOut, cogs.InPlay);
        PlayerPrefs.SetInt(TPSaveKeys.SavedItemAInPlay, domes.InPlay);
        PlayerPrefs.SetInt(TPSaveKeys.SavedItemBInPlay, flares.InPlay);
        PlayerPrefs.SetInt(TPSaveKeys.SavedLifeItemsDropped, hearts.InPlay);
        PlayerPrefs.SetInt(TPSaveKeys.SavedDropBCount, dropBCount);
    }

    /// The launchers' keys stay until the next save overwrites them.
    public static void ClearSavedState()
    {
        foreach (Group group in groups)
        {
            if (group != launchers)
                group.ClearSaved();
        }
    }

    void Awake()
    {
        foreach (Group group in groups)
            group.FindItems();
        System.Array.Clear(dropBonus, 0, dropBonus.Length);
        dropChanceB = DropChanceBBase;
    }

    void Start()
    {
        if (!TPGameState.resuming)
            return;
        foreach (Group group in groups)
            group.Restore();
    }
}
