namespace Engine;

public sealed class AudioClip : EngineObject
{
    internal AudioClip() { }
    public float Length => throw new NotImplementedException();
    public int Channels => throw new NotImplementedException();
    public int SampleRate => throw new NotImplementedException();
    public int SampleCount => throw new NotImplementedException();
    /// <summary>From samples between -1 and 1, channels interleaved.</summary>
    public static AudioClip Create(string name, float[] samples, int channels, int sampleRate) => throw new NotImplementedException();
}

/// <summary>Plays a clip. Progress is counted by the engine's clock, with or without a sound device.</summary>
public sealed class AudioSource : Behaviour
{
    public AudioClip? Clip { get; set; }
    public bool Loop { get; set; }
    public bool PlayOnEnable { get; set; }
    public bool Mute { get; set; }
    public float Volume { get; set; } = 1;
    public float Pitch { get; set; } = 1;
    /// <summary>0 for the same volume everywhere, 1 for one that falls with the distance from the listener.</summary>
    public float Spatial { get; set; }
    public float MinDistance { get; set; } = 1;
    public float MaxDistance { get; set; } = 500;
    public float Time { get; set; }
    /// <summary>Also while a delay runs.</summary>
    public bool IsPlaying => throw new NotImplementedException();
    public void PlayClip() => throw new NotImplementedException();
    public void PlayDelayed(float seconds) => throw new NotImplementedException();
    public void PlayOnce(AudioClip clip, float volume = 1) => throw new NotImplementedException();
    public void Pause() => throw new NotImplementedException();
    public void UnPause() => throw new NotImplementedException();
    public void StopClip() => throw new NotImplementedException();
}

public sealed class AudioListener : Behaviour
{
    public static float Volume { get; set; } = 1;
    public static bool Paused { get; set; }
}
