/*
 * Tests how a character's sounds map to AudioSource components on its model object. The
 * constructor opens the bundles and gives one owner a model, and each test then drives that
 * owner's Audio and counts the sources on the model. Time passes only through Step and Until, so a
 * check without either sees the state right after the call.
 */
using Engine;
using Kestrun.Com;

namespace Kestrun.Tests.Components;

public sealed class AudioTests : StageTest
{
    private const int MOSSRAM = 21;
    private const int OLD_CAIRN = 23;

    private const string HIT = "Sound/hit.wav";
    private const string CLICK = "Sound/click.wav";
    // The IDs can be chosen freely.
    private const int HIT_ID = 6;
    private const int CLICK_ID = 2;

    private readonly ComponentOwner mRam;

    public AudioTests()
    {
        OpenBundles("resources_prefab_role*", "resources_sound*");
        mRam = ComponentOwner.CreateOwner(Scene, 1);
        mRam.SetModel(MOSSRAM, default);
    }

    private KxAudio Audio => mRam.Audio;
    /// <summary>
    /// Looks the components up again at each access, on the current model object, so a kept array
    /// goes stale once a sound ends or the model changes.
    /// </summary>
    private AudioSource[] Sources => mRam.Model.modelObject!.GetComponents<AudioSource>();

    [Fact]
    public void Each_sound_has_a_source_until_it_is_over()
    {
        Audio.PlayAudio(HIT, HIT_ID, isLoop: false, delay: 0);
        Audio.PlayAudio(CLICK, CLICK_ID, isLoop: false, delay: 1);
        Step(2);
        // The ID identifies a sound. As the hit is still playing, it starts again, and the other arguments have no effect.
        Audio.PlayAudio(CLICK, HIT_ID, isLoop: true, delay: 0);

        AudioSource[] sources = Sources;
        Assert.Equal(2, sources.Length);
        AudioSource hit = sources[0];
        AudioSource click = sources[1];
        // Two steps have passed since the first call, so a time of 0 proves the restart.
        Assert.Equal(0, hit.Time);
        Assert.False(hit.Loop);

        Until(() => Sources.Length == 1, "the end of the hit");
        Assert.Equal(click, Sources[0]);
        Until(() => Sources.Length == 0, "the end of the click, which started later");
    }

    [Fact]
    public void Pausing_does_not_end_a_sound()
    {
        // A loop can't end by itself during the ten steps, so only StopAudio can remove the
        // source.
        Audio.PlayAudio(HIT, HIT_ID, isLoop: true, delay: 0);
        Audio.PauseAudio();
        Step(5);
        AudioSource source = Assert.Single(Sources);

        Audio.ResumeAudio();
        Step(5);
        Assert.True(source.IsPlaying);
        Assert.InRange(Audio.GetCurrentVolume(source.Name), 0.001f, 1);

        Audio.StopAudio(HIT_ID);
        Step();
        Assert.Empty(Sources);
    }

    [Fact]
    public void A_new_model_does_not_continue_the_sounds_of_the_old_one()
    {
        Audio.PlayAudio(HIT, HIT_ID, isLoop: true, delay: 0);
        // Kept because Sources looks only at the new object after SetModel.
        SceneObject oldModel = mRam.Model.modelObject!;

        mRam.SetModel(OLD_CAIRN, default);

        Assert.Empty(Sources);
        Assert.Empty(oldModel.GetComponents<AudioSource>());
    }
}
