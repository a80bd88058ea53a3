namespace Kestrun.Com;

/// <summary>The sounds of an entity. They are identified by their IDs in the table of sounds.</summary>
public interface IAudio : IComponent
{
    void StopAudio(int soundId);
    [Given] void PauseAudio();
    [Given] void ResumeAudio();
    /// <param name="delay">Seconds until the sound starts.</param>
    void PlayAudio(string? path, int soundId, bool isLoop, float delay);
    /// <summary>Returns the current volume of a sound source, from 0 to 1.</summary>
    [Given] float GetCurrentVolume(string name);
}
