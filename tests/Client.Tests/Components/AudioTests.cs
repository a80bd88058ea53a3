using Engine;
using Kestrun.Com;

namespace Kestrun.Tests.Components;

public sealed class AudioTests : StageTest
{
    private const string HIT = "Sound/hit.wav";
    private const string CLICK = "Sound/click.wav";

    private readonly ComponentOwner mRam;

    public AudioTests()
    {
        OpenBundles("resources_prefab_role*", "resources_sound*");
        mRam = ComponentOwner.CreateOwner(Scene, 1);
        mRam.SetModel(21, default);
    }

    private KxAudio Audio => mRam.Audio;
    private AudioSource[] Sources => mRam.Model.modelObject!.GetComponents<AudioSource>();

    [Fact]
    public void Each_sound_has_a_source_until_it_is_over()
    {
        Audio.PlayAudio(HIT, 6, false, 0);
        Audio.PlayAudio(CLICK, 2, false, 1);
        Step(2);
        // The same one again begins anew, whatever else is said.
        Audio.PlayAudio(CLICK, 6, true, 0);
        AudioSource[] sources = Sources;
        Assert.Equal(2, sources.Length);
        Assert.Equal((0, false), (sources[0].Time, sources[0].Loop));
        Until(() => Sources.Length == 1, "the end of the blow");
        Assert.Equal(sources[1], Sources[0]);
        Until(() => Sources.Length == 0, "the end of the click that began later");
    }

    [Fact]
    public void A_pause_ends_no_sound()
    {
        Audio.PlayAudio(HIT, 6, true, 0);
        Audio.PauseAudio();
        Step(5);
        AudioSource source = Assert.Single(Sources);
        Audio.ResumeAudio();
        Step(5);
        Assert.True(source.IsPlaying);
        Assert.InRange(Audio.GetCurrentVolume(source.Name), 0.001f, 1);
        Audio.StopAudio(6);
        Step();
        Assert.Empty(Sources);
    }

    [Fact]
    public void Another_model_is_silent()
    {
        Audio.PlayAudio(HIT, 6, true, 0);
        SceneObject old = mRam.Model.modelObject!;
        mRam.SetModel(23, default);
        Assert.Empty(Sources);
        Assert.Empty(old.GetComponents<AudioSource>());
    }
}
