using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>
/// Plays the sounds of an entity at the position of its model. Each sound has its own source, which is removed when the
/// sound is over. If a sound is already playing, it starts again.
/// </summary>
public sealed class KxAudio() : ModelObjectComponent(COM_AUDIO), IAudio
{
    private const int SAMPLES = 256;
    /// <summary>
    /// Sounds that are nearer to the camera than this, in metres, have their full volume. The hero always is.
    /// </summary>
    private const float FULL_VOLUME_DISTANCE = 12;
    /// <summary>A sound can't be heard if it is farther from the camera than this, in metres.</summary>
    private const float SILENT_DISTANCE = 60;

    private readonly List<(int SoundId, AudioSource Source)> mAudioSources = [];
    /// <summary>True while all sounds are paused. Paused sounds must not be removed as if they were over.</summary>
    private bool mIsAudiosPausing;

    /// <summary>Stops a sound.</summary>
    public void StopAudio(int soundId)
    {
        // The next update removes every source that isn't playing.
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
            // The volume depends on the distance to the camera.
            source.SpatialBlend = 1;
            source.MinDistance = FULL_VOLUME_DISTANCE;
            source.MaxDistance = SILENT_DISTANCE;
            mAudioSources.Add((soundId, source));
        }
        source.Time = 0;
        source.PlayDelayed(delay);
    }

    /// <param name="name">The name of the object that has the sound source. This is the model object.</param>
    public float GetCurrentVolume(string name)
    {
        foreach ((_, AudioSource source) in mAudioSources)
        {
            if (source == null || source.SceneObject.Name != name)
                continue;
            // The volume is the average of the last samples, without their signs.
            Span<float> samples = stackalloc float[SAMPLES];
            source.GetOutput(samples, channel: 0);
            float sum = 0;
            foreach (float sample in samples)
                sum += Math.Abs(sample);
            return sum / SAMPLES;
        }
        return 0;
    }

    [Given] public void CleanAudiosOnMotionEnd() => RemoveSoundsWhere(static sound => sound.isRemoveOnMotionEnd);
    [Given] public void CleanAudiosOnMotionInterrupt() => RemoveSoundsWhere(static sound => sound.isRemoveOnMotionInterrupt);

    public override void Loop()
    {
        // Paused sounds aren't playing either, but they must stay.
        if (mIsAudiosPausing)
            return;
        for (int i = mAudioSources.Count - 1; i >= 0; i--)
        {
            AudioSource source = mAudioSources[i].Source;
            if (source == null || !source.IsPlaying)
                Remove(i);
        }
    }

    protected override void DetachFromModel()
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

    private void RemoveSoundsWhere(Predicate<SoundConfig> mustRemove)
    {
        for (int i = mAudioSources.Count - 1; i >= 0; i--)
        {
            SoundConfig? sound = ConfigHelper.GetConfig<SoundConfig>(ResourceDefine.SoundCfg, mAudioSources[i].SoundId);
            if (sound is not null && mustRemove(sound))
                Remove(i);
        }
    }

    private void Remove(int index)
    {
        EngineObject.Destroy(mAudioSources[index].Source);
        mAudioSources.RemoveAt(index);
    }
}
