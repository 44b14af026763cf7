using System;
using System.Collections;
using VexilEngine;

/// Plays every arena once with each kind of player, and writes a line about each game for PrintTable.sh.
public class Curve : StageTest
{
    /// In seconds. Then a game is stopped.
    const int LongestGame = 1500;

    static readonly Bot.Skill[] Skills = { Bot.Skill.Newcomer, Bot.Skill.Casual, Bot.Skill.Practised, Bot.Skill.Expert };

    protected override int FrameLimit => int.MaxValue;

    public IEnumerator PlaysARound()
    {
        for (TPGameMode mode = TPGameMode.Easy; mode <= TPGameMode.Hard; mode++)
        {
            foreach (Bot.Skill skill in Skills)
                yield return StartCoroutine(Play(mode, skill));
        }
    }

    IEnumerator Play(TPGameMode mode, Bot.Skill skill)
    {
        yield return FullGame(mode);
        TestHost.OnlyCull(TPCameraZoom.viewCamera);
        TPCameraZoom.viewCamera.GetComponent<GUILayer>().enabled = false;

        var bot = new Bot(moveThumb, fireThumb, skill);
        float start = Time.time;
        for (; TPGameState.playing && Time.time - start < LongestGame; bot.Play())
            yield return null;
        Console.Error.WriteLine($"{mode} {skill.name} {Time.time - start:0} {(TPGameState.gaugeEmpty ? "beacon" : "lives")}");
    }
}
