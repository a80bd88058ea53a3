using Engine;
using Kestrun.Tests.Components;

namespace Kestrun.Tests;

/// <summary>Sounds that scripts play, as they play them.</summary>
public sealed class SoundTests : StageTest
{
    private const int THEME = 1, CLICK = 2, CONFIRM = 3, HIT = 6;
    private const int TYPE = 3;

    public SoundTests() => Step();

    private static AudioSource Music => GlobalContext.audioBgm.GetComponent<AudioSource>()!;

    private static AudioSource? Source(int type = TYPE) =>
        SceneObject.Find($"AudioBgm/Audio_{type}").OrNull()?.GetComponent<AudioSource>();

    private static string Playing(int type = TYPE) =>
        Source(type).OrNull()?.IsPlaying == true ? Source(type)!.Clip!.Name : "";

    [Fact]
    public void Each_type_plays_one_sound_at_a_time()
    {
        OpenBundles("resources_sound*");
        KxLuaWrapper.AudioPlayAndStop(TYPE, CONFIRM, false);
        KxLuaWrapper.AudioPlayAndStop(TYPE + 1, HIT, false);
        Step(3);
        float reached = Source()!.Time;
        KxLuaWrapper.AudioPlayAndStop(TYPE, CONFIRM, false);
        KxLuaWrapper.AudioPlayAndStop(TYPE, 0, false);
        Assert.Equal(reached, Source()!.Time);
        Assert.Equal(("confirm", "hit"), (Playing(), Playing(TYPE + 1)));

        KxLuaWrapper.SetSourceVolume(TYPE, 50);
        KxLuaWrapper.AudioPlayAndStop(TYPE, HIT, false);
        Assert.Equal(("hit", 0.5f), (Playing(), Source()!.Volume));
        KxLuaWrapper.AudioPlayAndStop(TYPE, 0, true);
        Assert.Equal(("", "hit"), (Playing(), Playing(TYPE + 1)));

        // Who wants no sounds hears no new ones, and the place that is left takes its own along.
        GlobalContext.performManager.UpdateSetting(4, 0);
        KxLuaWrapper.AudioPlayAndStop(TYPE, HIT, false);
        Assert.Equal(("", false), (Playing(), Scene.GetAudioOpenState()));
        Scene.DoChangeBefore();
        Assert.Null(Source(TYPE + 1));
    }

    [Fact]
    public void The_last_sound_asked_for_plays_when_its_file_has_come()
    {
        KxLuaWrapper.AudioPlayAndStopAsync(TYPE, CLICK, false);
        KxLuaWrapper.AudioPlayAndStopAsync(TYPE, CONFIRM, false);
        KxLuaWrapper.AudioPlayAndStopAsync(TYPE + 1, HIT, false);
        KxLuaWrapper.AudioPlayAndStopAsync(TYPE + 1, 0, true);
        // Somebody of the same number hears of something else.
        GlobalContext.eventDispatcher.Execute(KxEventType.OnResourceLoaded, TYPE, "Prefab/Role/Dancer/dancer.prefab");
        Until(() => Playing() != "");
        Assert.Equal("confirm", Playing());
        Until(() => GlobalContext.resMgr.IsResourceLoaded("Sound/hit.wav"));
        Step(2);
        Assert.Equal("", Playing(TYPE + 1));
    }

    /// <summary>As at the login, where there is no place yet whose music could begin.</summary>
    [Fact]
    public void Music_that_was_asked_for_while_it_was_off_begins_when_it_is_on()
    {
        OpenBundles("resources_sound*");
        Scene.SendEvent(MgrEvent.OnMusicChange, 0);
        KxLuaWrapper.AudioPlayAndStop(0, THEME, false);
        Scene.SendEvent(MgrEvent.OnMusicChange, 1);
        Step(3);
        Assert.True(Music.IsPlaying);
        // What the place has played doesn't come along into the next one.
        Scene.DoChangeBefore();
        Scene.SendEvent(MgrEvent.OnMusicChange, 0);
        Scene.SendEvent(MgrEvent.OnMusicChange, 1);
        Step(3);
        Assert.False(Music.IsPlaying);
    }

    [Fact]
    public void Music_rests_while_somebody_speaks_and_begins_anew_when_it_was_off()
    {
        OpenBundles("resources_sound*");
        KxLuaWrapper.AudioPlayAndStop(0, THEME, false);
        Assert.False(Music.IsPlaying);
        Step(3);
        Assert.True(Music.IsPlaying && Music.Loop);
        KxLuaWrapper.SetBgSourceVolume(50);
        Assert.Equal(0.5f, Music.Volume);

        Scene.SendEvent(MgrEvent.OnMusicPause, 1);
        float reached = Music.Time;
        Step(3);
        Assert.Equal((false, reached), (Music.IsPlaying, Music.Time));
        Scene.SendEvent(MgrEvent.OnMusicPause, 0);
        Step();
        Assert.True(Music.IsPlaying && Music.Time > reached);

        // It is switched off while he speaks, and he ends before it comes back.
        Scene.SendEvent(MgrEvent.OnMusicPause, 1);
        KxLuaWrapper.TurnOffBgm(true);
        KxLuaWrapper.SetBgSourceVolume(20);
        Scene.SendEvent(MgrEvent.OnMusicPause, 0);
        KxLuaWrapper.TurnOffBgm(false);
        Assert.Equal(0.5f, Music.Volume);
        KxLuaWrapper.AudioPlayAndStop(0, THEME, true);
        Step(2);
        Assert.True(Music.IsPlaying);

        Music.StopClip();
        Step();
        Assert.True(Music.IsPlaying);
    }
}
