using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>
/// Plays an entity's sounds where its model is, each on a source of its own that goes when the sound is over. The same
/// sound again begins anew.
/// </summary>
public sealed class KxAudio() : BodyComponent(COM_AUDIO), IAudio
{
    private const int SAMPLES = 256;
    /// <summary>Metres. The camera stands behind the hero, who is near.</summary>
    private const float NEAR = 12;
    private const float FAR = 60;

    private readonly List<(int SoundId, AudioSource Source)> mAudioSources = [];
    /// <summary>Until they are resumed, none of them is over.</summary>
    private bool mIsAudiosPausing;

    /// <summary>It goes with the next step.</summary>
    public void StopAudio(int soundId)
    {
        AudioSource? source = GetAudio(soundId);
        if (source != null)
            source.Pause();
    }

    public void PauseAudio()
    {
        mIsAudiosPausing = true;
        foreach ((_, AudioSource source) in mAudioSources)
            source.Pause();
    }

    public void ResumeAudio()
    {
        mIsAudiosPausing = false;
        foreach ((_, AudioSource source) in mAudioSources)
            source.UnPause();
    }

    public void PlayAudio(string? path, int soundId, bool isLoop, float delay)
    {
        if (mOriginObject == null || !mOriginObject.ActiveInHierarchy || string.IsNullOrEmpty(path))
            return;
        AudioSource? source = GetAudio(soundId);
        if (source == null)
        {
            source = mOriginObject.AddComponent<AudioSource>();
            source.Clip = LoadAudio(path);
            source.Loop = isLoop;
            (source.Spatial, source.MinDistance, source.MaxDistance) = (1, NEAR, FAR);
            mAudioSources.Add((soundId, source));
        }
        source.Time = 0;
        source.PlayDelayed(delay);
    }

    /// <param name="name">Of the source's object, which is the model.</param>
    public float GetCurrentVolume(string name)
    {
        foreach ((_, AudioSource source) in mAudioSources)
        {
            if (source == null || source.SceneObject.Name != name)
                continue;
            Span<float> samples = stackalloc float[SAMPLES];
            source.GetOutput(samples, 0);
            float sum = 0;
            foreach (float sample in samples)
                sum += Math.Abs(sample);
            return sum / SAMPLES;
        }
        return 0;
    }

    [Given] public void CleanAudiosOnMotionEnd() => Clean(static sound => sound.isRemoveOnMotionEnd);
    [Given] public void CleanAudiosOnMotionInterrupt() => Clean(static sound => sound.isRemoveOnMotionInterrupt);

    public override void Loop()
    {
        for (int i = mAudioSources.Count - 1; i >= 0 && !mIsAudiosPausing; i--)
            if (mAudioSources[i].Source == null || !mAudioSources[i].Source.IsPlaying)
                Remove(i);
    }

    protected override void OnLeaveBody()
    {
        for (int i = mAudioSources.Count - 1; i >= 0; i--)
            Remove(i);
    }

    protected override void UnInit() => mIsAudiosPausing = false;

    private AudioSource? GetAudio(int soundId)
    {
        foreach ((int id, AudioSource source) in mAudioSources)
            if (id == soundId && source != null)
                return source;
        return null;
    }

    private void Clean(Predicate<SoundConfig> isMeant)
    {
        for (int i = mAudioSources.Count - 1; i >= 0; i--)
            if (ConfigHelper.GetConfig<SoundConfig>(ResourceDefine.SoundCfg, mAudioSources[i].SoundId) is { } sound &&
                isMeant(sound))
                Remove(i);
    }

    private void Remove(int index)
    {
        EngineObject.Destroy(mAudioSources[index].Source);
        mAudioSources.RemoveAt(index);
    }
}
