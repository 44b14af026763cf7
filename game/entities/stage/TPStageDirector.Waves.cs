using System.Collections;
using System.Collections.Generic;
using VexilEngine;

/// How creatures and spires arrive. The sizes and pauses come from the current phase.
public partial class TPStageDirector
{
    const int TrickleSpawnPoints = 4;
    /// Creatures appear up to this far from their spawn point, and spires from their place.
    const float SpawnSpread = 50;
    const int SpireSpread = 80;
    /// No spire rises nearer to the player than this.
    const float SpireClearance = 220;
    const int EscortMites = 4;
    const int TickSeconds = 10;

    /// Seconds since the last spire was raised, in whole ticks.
    int sinceLastTrigger;
    bool spireAnnounced;
    Transform groupPoint;

    IEnumerator OpeningSchedule()
    {
        while (!TPGameState.HeroHasLanded)
            yield return null;
        yield return new WaitForSeconds(5);
        StartTrickle(mites);
        yield return new WaitForSeconds(3);
        StartTrickle(hives);
        yield return new WaitForSeconds(3);
        StartCoroutine(nameof(GroupLauncher));
        yield return new WaitForSeconds(8);
        StartCoroutine(nameof(TriggerSpawner));
        StartTrickle(hoppers);
        StartTrickle(gulpers);
        yield return new WaitForSeconds(6);
        StartCoroutine(RushCycle());
        StartCoroutine(RecordTicker());
    }

    /// Every minute or two the stage falls quiet, fills to its limits at once, and then slowly comes back to normal.
    IEnumerator RushCycle()
    {
        var pause = new WaitForSeconds(3);
        while (true)
        {
            yield return new WaitForSeconds(Random.Range(70, 130));
            StopCoroutine(nameof(GroupLauncher));
            StopCoroutine(nameof(GroupWave));
            StopCoroutine(nameof(TrickleWave));
            StopCoroutine(nameof(TriggerSpawner));
            yield return new WaitForSeconds(Random.Range(10, 15));
            foreach (TPEnemyPool pool in new[] { mites, gulpers, hives, hoppers })
                yield return StartCoroutine(Fill(pool));
            yield return new WaitForSeconds(Random.Range(10, 15));

            StartCoroutine(nameof(GroupLauncher));
            yield return pause;
            StartCoroutine(nameof(TriggerSpawner));
            foreach (TPEnemyPool pool in new[] { mites, hoppers, hives, gulpers })
            {
                StartTrickle(pool);
                yield return pause;
            }
        }
    }

    IEnumerator Fill(TPEnemyPool pool)
    {
        for (int i = 0; i < pool.kind.CurrentWave.maxActive; i++)
        {
            PlaceEnemy(pool, RandomTricklePoint());
            yield return null;
            yield return null;
        }
    }

    void StartTrickle(TPEnemyPool pool) => StartCoroutine(nameof(TrickleWave), pool);

    /// Keeps one kind topped up.
    IEnumerator TrickleWave(TPEnemyPool pool)
    {
        while (true)
        {
            yield return new WaitForSeconds(0.3f);
            for (int i = 0; i < pool.kind.CurrentWave.trickleSize; i++)
            {
                if (PlaceEnemy(pool, RandomTricklePoint()) is TPEnemy2 gulper)
                    gulper.Grow(Random.Range(TPGameState.tuning.size2Min, TPGameState.tuning.size2Max));
            }
            yield return new WaitForSeconds(pool.kind.CurrentWave.trickleWait);
        }
    }

    /// Sends mixed groups, each from one side.
    IEnumerator GroupLauncher()
    {
        while (true)
        {
            groupPoint = spawnPoints[Random.Range(0, spawnPoints.Length)];
            StartCoroutine(nameof(GroupWave), mites);
            StartCoroutine(nameof(GroupWave), hives);
            StartCoroutine(nameof(GroupWave), hoppers);
            yield return new WaitForSeconds(TPGameState.tuning.groupInterval);
        }
    }

    IEnumerator GroupWave(TPEnemyPool pool)
    {
        Transform point = groupPoint;
        for (int i = 0; i < pool.kind.CurrentWave.groupSize; i++)
        {
            PlaceEnemy(pool, point);
            for (int frame = 0; frame < 3; frame++)
                yield return null;
        }
    }

    /// Keeps raising spires.
    IEnumerator TriggerSpawner()
    {
        while (true)
        {
            if (triggers.ActiveCount < Mathf.Min(TPGameState.tuning.maxTriggers, SpireCount))
                RaiseSpire();
            yield return new WaitForSeconds(TPGameState.tuning.triggerInterval);
        }
    }

    /// Does nothing when every free place is too near the player.
    void RaiseSpire()
    {
        var candidates = new List<int>();
        for (int i = 0; i < triggerPlaces.Length; i++)
        {
            if (!IsPlaceTaken(i) && Vector3.Distance(triggerPlaces[i].position, target.position) > SpireClearance)
                candidates.Add(i);
        }
        if (candidates.Count == 0)
            return;

        int place = candidates[Random.Range(0, candidates.Count)];
        Vector3 centre = triggerPlaces[place].position;
        var offset = new Vector3(Random.Range(-SpireSpread, SpireSpread), 0, Random.Range(-SpireSpread, SpireSpread));
        StartCoroutine(EscortWave(centre));
        triggers.LaunchFree(centre + offset).Place = place;

        if (!spireAnnounced)
            TPHud.StartNotice(TPNotice.SpireRaised, 2.5f);
        spireAnnounced = true;
        StopCoroutine(nameof(TriggerClock));
        StartCoroutine(nameof(TriggerClock));
    }

    bool IsPlaceTaken(int place)
    {
        bool taken = false;
        triggers.ForEachActive(spire => taken |= spire.Place == place);
        return taken;
    }

    /// A new spire brings company, beyond the phase's limits.
    static IEnumerator EscortWave(Vector3 position)
    {
        for (int i = 0; i < EscortMites; i++)
        {
            mites.Spawn(position, mites.kind.poolSize);
            yield return null;
        }
        hoppers.Spawn(position, hoppers.kind.poolSize);
    }

    /// Counts the time since the last spire rose.
    IEnumerator TriggerClock()
    {
        for (sinceLastTrigger = 0;; sinceLastTrigger += TickSeconds)
            yield return new WaitForSeconds(TickSeconds);
    }

    static IEnumerator RecordTicker()
    {
        while (true)
        {
            TPDefeatRecords.GrantDropBonuses();
            yield return new WaitForSeconds(TickSeconds);
        }
    }

    Transform RandomTricklePoint() => spawnPoints[Random.Range(0, TrickleSpawnPoints)];

    static TPEnemy PlaceEnemy(TPEnemyPool pool, Transform point)
    {
        Vector3 position = (point.position + Random.insideUnitSphere * SpawnSpread).OnGround();
        return pool.Spawn(position, pool.kind.CurrentWave.maxActive);
    }
}
