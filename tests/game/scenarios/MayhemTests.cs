using System.Collections;
using System.Collections.Generic;
using System.Reflection;
using VexilEngine;
using static TPStageDirector;

/// Plays with everything at once, in a random order, and watches for states that should have ended by themselves.
public class MayhemTests : MenuTest
{
    const int FramesPerGame = 1500;
    const int FramesBetweenSurprises = 20;

    /// Static values that last from game to game, and such as every game sets before it reads them.
    static readonly string[] lastingValues =
    {
        "frameNumber", "defeatTotals", "noticeKind", "ammo", "shelterCentre", "shockwaveDirection",
    };

    /// For each passing state, the seconds of play for which it has lasted.
    readonly Dictionary<string, float> lasted = new Dictionary<string, float>();
    readonly Dictionary<string, Vector3> lastPlaces = new Dictionary<string, Vector3>();

    static bool IsOnFoot => TPGameState.counterMode == TPCounterMode.OnFoot;

    public IEnumerator NothingGetsStuckOrIsLeftToTheNextGame()
    {
        yield return FullGame(TPGameMode.Hard);
        string[] fresh = StaticValues();
        var bot = new Bot(moveThumb, fireThumb, Bot.Skill.Newcomer);
        for (int frame = 1; frame <= FramesPerGame; frame++)
        {
            TPGameState.lives = 3;
            TPGameState.gauge = 100;
            bot.Play();
            yield return null;
            Watch();
            if (frame % FramesBetweenSurprises == 0)
                yield return Surprise();
        }

        TPPlayer.instance.EndGameByGauge();
        yield return Seconds(5);
        yield return OpenTutorial();
        yield return Frames(15);
        yield return Tap(Find<TPInGameMenu>().goButton.picture);
        yield return Seconds(1);
        yield return FullGame(TPGameMode.Hard);
        Watch();
        Check.Equal(fresh, StaticValues(), "what a new game starts with");
    }

    static string[] StaticValues()
    {
        const BindingFlags AllStatic = BindingFlags.Static | BindingFlags.Public | BindingFlags.NonPublic;
        var values = new List<string>();
        foreach (System.Type type in typeof(TPGameState).Assembly.GetTypes())
        {
            foreach (FieldInfo field in type.GetFields(AllStatic))
            {
                if (type.ContainsGenericParameters || System.Array.IndexOf(lastingValues, field.Name) >= 0)
                    continue;
                object value = field.GetValue(null);
                foreach (object part in value as System.Array ?? new[] { value })
                {
                    if (part is System.ValueType)
                        values.Add($"{type.Name}.{field.Name}: {part}");
                }
            }
        }
        return values.ToArray();
    }

    /// Yield the result to let the surprise take effect.
    object Surprise()
    {
        Vector3 nearby = target.position.OnGround() + TPGround.RandomOffset(40);
        TPCounterItem[] vehicles = { TPGameState.counterItemA, TPGameState.counterItemB };
        TPCounterItem vehicle = vehicles[Random.Range(0, vehicles.Length)];
        switch (Random.Range(0, 16))
        {
            case 0:
                lasted.Clear();
                return SuspendAndResume();
            case 1:
                TPGameState.itemACount = TPGameState.itemBCount = 1;
                return Tap(Random.Range(0, 2) == 0 ? Hud.itemButtonA : Hud.itemSlotB);
            case 2:
                TPHud.ShowWeapon(TPWeapon.Twin + Random.Range(0, 3));
                return null;
            case 3:
                return TPGameState.turrets.LaunchFree(nearby);
            case 4:
                if (!vehicles[0].enabled && !vehicles[1].enabled)
                    vehicle.Deliver();
                return null;
            case 5:
                if (vehicle.Available)
                    Hero.position = vehicle.transform.position.OnGround();
                return null;
            case 6:
                return TPItemDrops.launchers.Drop(Hero.position);
            case 7:
                return triggers.LaunchFree(nearby + Ahead(100));
            default:
                TPEnemyPool pool = pools[Random.Range(0, 4)];
                return pool.Spawn(nearby, pool.kind.poolSize);
        }
    }

    void Watch()
    {
        Passes("protection", TPPlayer.hitLock, 12);
        Passes("a stun", TPGameState.stunned, 2);
        Passes("a vehicle's reeling", TPGameState.counterAHitActive || TPGameState.counterBPushActive, 6);
        Passes("a wreck", TPGameState.counterEngaged && IsOnFoot, 4);
        Passes("a dash", TPGameState.forwardSpeed > TPGameState.HeroSpeed, 1);
        Passes("shelter without a dome", TPPlayer.inShelter && !TPStageProp.sheltering, 0);
        Passes("a hero without controls", IsOnFoot && !TPGameState.playerProp.enabled, 0);
        Passes("a target off the ground", Mathf.Abs(target.position.y) > 1, 1.5f);
        float restingView = TPGameState.counterEngaged ? 36 : 31;
        Passes("a zoom", Mathf.Abs(TPCameraZoom.viewCamera.fieldOfView - restingView) > 1, 8);
        Passes("a lob", TPScene.Find<TPStageMarker>(TPObjectNames.Lob + 0).enabled, 1);
        foreach (TPEnemyPool pool in pools)
        {
            for (int slot = 0; slot < pool.kind.poolSize; slot++)
            {
                TPEnemy enemy = pool[slot];
                Passes(enemy.name + "'s defeat", enemy.enabled && enemy.HitPoints <= 0, 3);
                Passes(enemy.name + "'s flight", enemy.enabled && Mathf.Abs(enemy.transform.position.y) > 5, 6);
                lastPlaces.TryGetValue(enemy.name, out Vector3 place);
                Passes(enemy.name + "'s halt", enemy.enabled && pool != wardens && enemy.DistanceTo(place) == 0, 6);
                lastPlaces[enemy.name] = enemy.transform.position;
            }
        }
    }

    void Passes(string state, bool holds, float limit)
    {
        lasted.TryGetValue(state, out float seconds);
        lasted[state] = holds ? seconds + Time.deltaTime : 0;
        Check.True(lasted[state] <= limit, $"{state} ends within {limit} s");
    }
}
