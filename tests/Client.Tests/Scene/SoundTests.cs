using Engine;
using Kestrun.Tests.Components;

namespace Kestrun.Tests;

/// <summary>Tests the music and the sounds that scripts play.</summary>
public sealed class SoundTests : StageTest
{
    /// <summary>Rows of the sample game's table "sound".</summary>
    private const int THEME = 1, CLICK = 2, CONFIRM = 3, HIT = 6;
    /// <summary>Types of sounds. Each type plays one sound at a time.</summary>
    private const int MUSIC_TYPE = 0, TYPE = 3, OTHER_TYPE = 4;
    private const int ON = 1, OFF = 0;
    /// <summary>The number with which scripts turn sounds on and off.</summary>
    private const int SOUND_SETTING = 4;
    private const string SILENCE = "";

    public SoundTests() => Step();

    private static AudioSource Music => GlobalContext.audioBgm.GetComponent<AudioSource>()!;

    [Fact]
    public void Each_type_plays_one_sound_at_a_time()
    {
        OpenBundles("resources_sound*");
        PlaySound(TYPE, CONFIRM);
        PlaySound(OTHER_TYPE, HIT);
        Step(3);
        float playedSeconds = FindSource(TYPE)!.Time;

        // The same sound continues, and there is no sound with the ID 0.
        PlaySound(TYPE, CONFIRM);
        PlaySound(TYPE, soundId: 0);
        Assert.Equal(playedSeconds, FindSource(TYPE)!.Time);
        Assert.Equal("confirm", GetPlayingSound(TYPE));
        Assert.Equal("hit", GetPlayingSound(OTHER_TYPE));

        // Another sound replaces the first one.
        PlaySound(TYPE, HIT);
        Assert.Equal("hit", GetPlayingSound(TYPE));

        StopSound(TYPE);
        Assert.Equal(SILENCE, GetPlayingSound(TYPE));
        Assert.Equal("hit", GetPlayingSound(OTHER_TYPE));
    }

    [Fact]
    public void The_next_sound_of_a_type_has_the_volume_that_was_set_for_the_last_one()
    {
        OpenBundles("resources_sound*");
        PlaySound(TYPE, CONFIRM);
        KxLuaWrapper.SetSourceVolume(TYPE, 50);

        PlaySound(TYPE, HIT);

        Assert.Equal("hit", GetPlayingSound(TYPE));
        Assert.Equal(0.5f, FindSource(TYPE)!.Volume);
    }

    [Fact]
    public void No_new_sound_plays_while_sounds_are_turned_off()
    {
        OpenBundles("resources_sound*");
        GlobalContext.performManager.UpdateSetting(SOUND_SETTING, OFF);

        PlaySound(TYPE, HIT);

        Assert.False(Scene.GetAudioOpenState());
        Assert.Equal(SILENCE, GetPlayingSound(TYPE));
    }

    [Fact]
    public void A_change_of_scene_ends_all_sounds()
    {
        OpenBundles("resources_sound*");
        PlaySound(TYPE, HIT);
        Assert.Equal("hit", GetPlayingSound(TYPE));

        Scene.DoChangeBefore();

        Assert.Null(FindSource(TYPE));
    }

    [Fact]
    public void The_last_requested_sound_of_a_type_plays_when_its_file_is_loaded()
    {
        KxLuaWrapper.AudioPlayAndStopAsync(TYPE, CLICK, bStop: false);
        KxLuaWrapper.AudioPlayAndStopAsync(TYPE, CONFIRM, bStop: false);
        KxLuaWrapper.AudioPlayAndStopAsync(OTHER_TYPE, HIT, bStop: false);
        KxLuaWrapper.AudioPlayAndStopAsync(OTHER_TYPE, soundId: 0, bStop: true);
        // This event reports the model of an entity, whose ID is the same number as the type of a sound. It must not count.
        GlobalContext.eventDispatcher.Execute(KxEventType.OnResourceLoaded, TYPE, "Prefab/Role/Dancer/dancer.prefab");

        Until(() => GetPlayingSound(TYPE) != SILENCE);
        Assert.Equal("confirm", GetPlayingSound(TYPE));

        // The stopped sound doesn't play, although its file is loaded too.
        Until(() => GlobalContext.resMgr.IsResourceLoaded("Sound/hit.wav"));
        Step(2);
        Assert.Equal(SILENCE, GetPlayingSound(OTHER_TYPE));
    }

    [Fact]
    public void Music_that_was_requested_while_music_was_off_begins_when_it_is_turned_on()
    {
        // There is no scene yet whose own music could begin, as at the login.
        OpenBundles("resources_sound*");
        Scene.SendEvent(MgrEvent.OnMusicChange, OFF);
        PlaySound(MUSIC_TYPE, THEME);
        Scene.SendEvent(MgrEvent.OnMusicChange, ON);
        Step(3);
        Assert.True(Music.IsPlaying);

        // The next scene doesn't continue the music of the last one.
        Scene.DoChangeBefore();
        Scene.SendEvent(MgrEvent.OnMusicChange, OFF);
        Scene.SendEvent(MgrEvent.OnMusicChange, ON);
        Step(3);
        Assert.False(Music.IsPlaying);
    }

    [Fact]
    public void Music_begins_in_the_next_frame_and_begins_again_if_it_stops()
    {
        OpenBundles("resources_sound*");
        PlaySound(MUSIC_TYPE, THEME);
        Assert.False(Music.IsPlaying);
        Step(3);
        Assert.True(Music.IsPlaying);
        Assert.True(Music.Loop);

        Music.StopClip();
        Step();
        Assert.True(Music.IsPlaying);
    }

    [Fact]
    public void Music_pauses_during_a_voice_message()
    {
        OpenBundles("resources_sound*");
        PlaySound(MUSIC_TYPE, THEME);
        Step(3);

        Scene.SendEvent(MgrEvent.OnMusicPause, ON);
        float playedSeconds = Music.Time;
        Step(3);
        Assert.False(Music.IsPlaying);
        Assert.Equal(playedSeconds, Music.Time);

        Scene.SendEvent(MgrEvent.OnMusicPause, OFF);
        Step();
        Assert.True(Music.IsPlaying);
        Assert.True(Music.Time > playedSeconds);
    }

    [Fact]
    public void Music_that_is_turned_off_during_a_voice_message_plays_when_it_is_turned_on_again()
    {
        OpenBundles("resources_sound*");
        PlaySound(MUSIC_TYPE, THEME);
        Step(3);
        KxLuaWrapper.SetBgSourceVolume(50);
        Assert.Equal(0.5f, Music.Volume);

        // The music pauses while a voice message plays.
        Scene.SendEvent(MgrEvent.OnMusicPause, ON);
        KxLuaWrapper.TurnOffBgm(isOff: true);
        // The volume can't be changed while the music is off.
        KxLuaWrapper.SetBgSourceVolume(20);
        Scene.SendEvent(MgrEvent.OnMusicPause, OFF);
        KxLuaWrapper.TurnOffBgm(isOff: false);
        Assert.Equal(0.5f, Music.Volume);
        Step(2);
        Assert.True(Music.IsPlaying);
    }

    [Fact]
    public void Scripts_can_not_stop_the_music_in_the_same_way_as_a_sound()
    {
        OpenBundles("resources_sound*");
        PlaySound(MUSIC_TYPE, THEME);
        Step(3);

        StopSound(MUSIC_TYPE, THEME);
        Step(2);

        Assert.True(Music.IsPlaying);
    }

    private static void PlaySound(int type, int soundId) => KxLuaWrapper.AudioPlayAndStop(type, soundId, bStop: false);
    private static void StopSound(int type, int soundId = 0) => KxLuaWrapper.AudioPlayAndStop(type, soundId, bStop: true);

    private static AudioSource? FindSource(int type) =>
        SceneObject.Find($"AudioBgm/Audio_{type}").OrNull()?.GetComponent<AudioSource>();

    /// <summary>Returns the file name of the sound that a type is playing, or an empty text.</summary>
    private static string GetPlayingSound(int type)
    {
        AudioSource? source = FindSource(type);
        return source != null && source.IsPlaying ? source.Clip!.Name : SILENCE;
    }
}
