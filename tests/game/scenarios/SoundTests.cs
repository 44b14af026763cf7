using System.Collections;
using VexilEngine;

public class SoundTests : MenuTest
{
    public IEnumerator TwoEffectsStartedInOneFrameAreBothHeardButCopiesOnlyOnce()
    {
        yield return MainPage();
        Find<TPSoundBank>().audio.Stop();
        yield return Hear(TPSound.Life);
        float first = TestHost.HeardEnergy();
        yield return Hear(TPSound.HiveDefeat);
        float second = TestHost.HeardEnergy();
        yield return Hear(TPSound.Life, TPSound.HiveDefeat);

        // The energies of unrelated sounds add up.
        Check.True(first > 0 && second > 0, "each is heard alone");
        Check.Near(first + second, TestHost.HeardEnergy(), Mathf.Min(first, second) / 3, "the energy of both");

        yield return Hear(TPSound.Life, TPSound.Life, TPSound.Life);
        Check.Near(first, TestHost.HeardEnergy(), first / 3, "the energy of three copies");
    }

    public IEnumerator TheMenusTuneFollowsTheSlider()
    {
        yield return MainPage();
        yield return Choose(Menu.optionsButton);
        yield return Hear();
        Check.True(TestHost.HeardPeak() > 0.03f, "the tune is heard");
        Check.True(Find<TPSoundBank>().audio.loop, "it goes round");

        Press(3, 205, CentreOf(Menu.settings.slider.track.picture).y);
        yield return Frames(5);
        yield return Hear();
        Check.Equal(0f, TestHost.HeardPeak(), "the tune at volume 0");
    }

    public IEnumerator HeavyPlayAtFullVolumeIsLoudButNotSquashed()
    {
        yield return MainPage();
        TPGameState.volume = 1;
        yield return FullGame(TPGameMode.Hard);
        TestHost.Listen();
        TPGameState.turrets[0].enabled = TPGameState.turrets[1].enabled = true;
        RaiseSpire(Ahead(90));
        var bot = new Bot(moveThumb, fireThumb, Bot.Skill.Practised);
        for (int frame = 1; frame * FrameTime < 30; frame++)
        {
            TPGameState.lives = TPGameState.MostLives;
            bot.Play();
            if (frame % 300 == 0)
            {
                for (int i = 0; i < 10; i++)
                    TPStageDirector.mites.Spawn(Hero.position + TPGround.RandomOffset(70), 25);
                yield return Tap(Hud.itemSlotB);
            }
            yield return null;
        }
        // With its mean this far below full scale, only the odd peak meets the limiter.
        double decibels = 10 * System.Math.Log10(TestHost.HeardEnergy() / (30 * 44100));
        Check.True(decibels > -19 && decibels < -13, "a mean level of " + decibels + " dB");
    }

    public IEnumerator AVolumeChosenInAPauseHoldsOnEveryScreen()
    {
        yield return MainPage();
        yield return QuietGame(TPGameMode.Normal);
        yield return Tap(Hud.pauseButton);
        yield return Frames(26);
        var panel = Find<TPOptionsMenu>();
        Press(3, 205, CentreOf(panel.settings.slider.track.picture).y);
        yield return Frames(2);
        Release(3);
        yield return Frames(5);

        TestHost.Listen();
        yield return Tap(panel.saveQuitButton.picture);
        yield return MainPage();
        yield return Choose(Menu.playButton);
        yield return Choose(Menu.continueButton);
        yield return Level(TPLevels.Stage);
        yield return Frames(5);
        yield return Until(() => !TPGameState.resuming, 5, "play goes on");
        TPSoundBank.Play(TPSound.RocketBurst);
        yield return Frames(5);
        TPPlayer.instance.EndGameByGauge();
        yield return Seconds(1);
        Check.Equal(0f, TestHost.HeardPeak(), "the loudest sound since");
    }

    public IEnumerator HeHearsASpireRiseAndHumWhileItIsInViewAndWhatBitesHim()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPMusicPlayer.SetVolume(0);
        yield return Seconds(2);
        RaiseSpire(Ahead(400));
        TPStageDirector.wardens[0].Retire();
        yield return Hear();
        Check.True(TestHost.HeardPeak() > 0.01f, "the alarm is heard");
        yield return Seconds(8);
        Hero.position = Ahead(310);
        yield return Seconds(1);
        yield return Hear();
        Check.True(TestHost.HeardPeak() > 0.01f, "its hum is heard");
        Hero.position = Vector3.zero;
        yield return Seconds(4);
        yield return Hear();
        Check.Equal(0f, TestHost.HeardPeak(), "the loudest sound far from it");

        Place(TPStageDirector.mites, Ahead(25));
        yield return Hear();
        Check.True(TPGameState.lives == 2 && TestHost.HeardPeak() > 0.01f, "he hears that a mite has bitten him");
    }

    public IEnumerator AVehicleLostRightAfterABreakTakesItsMusicAlong()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Walker);
        TPSoundBank.SetVolume(0);
        TPMusicPlayer.SetVolume(0);
        yield return Frames(5);
        yield return Hear();
        Check.Equal(0f, TestHost.HeardPeak(), "a ride at volume 0");

        TPGameState.counterB = 1;
        yield return SuspendAndResume();
        yield return Until(() => !TPGameState.paused, 3, "the countdown ends");
        Place(TPStageDirector.mites, TPStageDirector.target.position + Ahead(5));
        yield return Until(() => TPGameState.counterMode == TPCounterMode.OnFoot, 0.9f, "the walker is wrecked");
        yield return Seconds(1);
        Check.Equal("StageMusic", Music());
    }

    Coroutine Hear(params TPSound[] sounds)
    {
        TestHost.Listen();
        foreach (TPSound sound in sounds)
            TPSoundBank.Play(sound);
        return Frames(45);
    }
}
