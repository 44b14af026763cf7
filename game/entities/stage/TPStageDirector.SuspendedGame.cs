using VexilEngine;
using static TPSavedObject;

/// The stage's share of a suspended game.
public partial class TPStageDirector
{
    public static void SaveState()
    {
        TPDefeatRecords.SaveRecords();
        PlayerPrefs.SetInt(TPSaveKeys.SavedDirectorValue, instance.sinceLastTrigger);
        foreach (TPEnemyPool pool in pools)
            pool.Save();
        for (int slot = 0; slot < SpireCount; slot++)
            triggers[slot].Save(SavedSpire(slot));
        for (int place = 0; place < instance.triggerPlaces.Length; place++)
            PlayerPrefs.SetInt(TPSaveKeys.DirectorFlag(place), instance.IsPlaceTaken(place) ? 1 : 0);
    }

    public static void ClearSavedState()
    {
        foreach (TPEnemyPool pool in pools)
            pool.ClearSaved();
        for (int slot = 0; slot < SpireCount; slot++)
            SavedSpire(slot).Delete(Active, X, Z, Value, Drained);
    }

    static TPSavedObject SavedSpire(int slot) => new TPSavedObject("GaugeTrigger", slot);

    /// The spires come first: each posts its wardens, which then take their own saved places.
    void RestoreStage()
    {
        sinceLastTrigger = PlayerPrefs.GetInt(TPSaveKeys.SavedDirectorValue);
        for (int slot = 0; slot < SpireCount; slot++)
        {
            if (!SavedSpire(slot).IsActive)
                continue;
            triggers[slot].Restore(SavedSpire(slot));
            triggers[slot].Place = NearestSavedPlace(triggers[slot].transform.position);
        }
        foreach (TPEnemyPool pool in pools)
            pool.Restore();
    }

    /// The store says which places are taken, but not by whom.
    int NearestSavedPlace(Vector3 position)
    {
        int nearest = TPGaugeTriggerA.NoPlace;
        float nearestDistance = float.MaxValue;
        for (int place = 0; place < triggerPlaces.Length; place++)
        {
            float distance = Vector3.Distance(triggerPlaces[place].position, position);
            bool saved = PlayerPrefs.GetInt(TPSaveKeys.DirectorFlag(place)) == 1;
            if (saved && !IsPlaceTaken(place) && distance < nearestDistance)
            {
                nearest = place;
                nearestDistance = distance;
            }
        }
        return nearest;
    }
}
