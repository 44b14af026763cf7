using System;
using System.Collections.Generic;
using VexilEngine;
using static TPSavedObject;

/// All the creatures of one kind, and the order in which those that are off the stage come back.
public sealed class TPEnemyPool
{
    public readonly TPEnemyKind kind;

    /// The slots that are off the stage, longest-rested first.
    readonly Queue<int> freeSlots = new Queue<int>();
    TPObjectRing<TPEnemy> enemies = new TPObjectRing<TPEnemy>();

    public TPEnemyPool(TPEnemyKind kind)
    {
        this.kind = kind;
    }

    /// Including those whose defeat is still playing.
    public int ActiveCount => TakesTurns ? enemies.Count - freeSlots.Count : enemies.ActiveCount;

    public TPEnemy this[int slot] => enemies[slot];

    /// Wardens are not taken in turn: each belongs to one spire.
    bool TakesTurns => kind.wave != null;

    TPSavedObject SavedRing => new TPSavedObject("Saved" + kind.keyPrefix);

    public void FindEnemies()
    {
        enemies = new TPObjectRing<TPEnemy>(kind.name, kind.poolSize);
        freeSlots.Clear();
        for (int slot = 0; slot < enemies.Count; slot++)
        {
            enemies[slot].Pool = this;
            enemies[slot].Slot = slot;
            freeSlots.Enqueue(slot);
        }
    }

    /// Null when `limit` of them are on the stage already, or all of them.
    public TPEnemy Spawn(Vector3 position, int limit)
    {
        if (ActiveCount >= limit || freeSlots.Count == 0)
            return null;
        TPEnemy enemy = enemies[freeSlots.Dequeue()];
        enemy.transform.position = position;
        enemy.enabled = true;
        return enemy;
    }

    public void Recycle(int slot)
    {
        if (!freeSlots.Contains(slot))
            freeSlots.Enqueue(slot);
    }

    public void ForEachActive(Action<TPEnemy> action) => enemies.ForEachActive(action);

    public void DefeatAllActive() => enemies.ForEachActive(enemy => enemy.DefeatAllActive());

    public void DisableAll() => enemies.DisableAll();

    /// A creature in the middle of its defeat is saved as off the stage.
    public void Save()
    {
        for (int slot = 0; slot < enemies.Count; slot++)
        {
            TPEnemy enemy = enemies[slot];
            bool onStage = enemy.enabled && enemy.HitPoints > 0;
            Saved(slot).IsActive = onStage;
            if (onStage)
                enemy.Save(Saved(slot));
        }
        if (TakesTurns)
            SaveRing();
    }

    /// A restored spire has posted all its wardens again, also those that had fallen.
    public void Restore()
    {
        for (int slot = 0; slot < enemies.Count; slot++)
        {
            if (Saved(slot).IsActive)
                enemies[slot].Restore(Saved(slot));
            else if (enemies[slot].enabled)
                enemies[slot].Retire();
        }
        if (TakesTurns)
            RestoreRing();
    }

    public void ClearSaved()
    {
        SavedRing.Delete(CountA, CountB);
        for (int slot = 0; slot < kind.poolSize; slot++)
            Saved(slot).Delete(Active, X, Z, Value, RotY, Data);
    }

    TPSavedObject Saved(int slot) => new TPSavedObject(kind.keyPrefix, slot);

    /// The free slots are stored as a ring with a head and a tail.
    void SaveRing()
    {
        int[] order = freeSlots.ToArray();
        SavedRing[CountA] = 0;
        SavedRing[CountB] = order.Length % enemies.Count;
        for (int entry = 0; entry < enemies.Count; entry++)
            Saved(entry)[Data] = entry < order.Length ? order[entry] : entry;
    }

    /// The ring gives only the order. Every slot that is not on the stage ends up free, whatever the ring says.
    void RestoreRing()
    {
        freeSlots.Clear();
        int head = TPSaveKeys.ReadInt(SavedRing.Key(CountA), 0, enemies.Count - 1);
        for (int i = 0; i < enemies.Count; i++)
            RecycleIfResting(TPSaveKeys.ReadInt(Saved((head + i) % enemies.Count).Key(Data), 0, enemies.Count - 1));
        for (int slot = 0; slot < enemies.Count; slot++)
            RecycleIfResting(slot);
    }

    void RecycleIfResting(int slot)
    {
        if (!enemies[slot].enabled)
            Recycle(slot);
    }
}
