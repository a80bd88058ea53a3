namespace Kestrun.Com;

/// <summary>An entity's sounds, known by their ids in the table of sounds.</summary>
public interface IAudio : IComponent
{
    void StopAudio(int soundId);
    [Given] void PauseAudio();
    [Given] void ResumeAudio();
    /// <param name="delay">Seconds.</param>
    void PlayAudio(string? path, int soundId, bool isLoop, float delay);
    /// <summary>How loud a source is just now, from 0 to 1.</summary>
    [Given] float GetCurrentVolume(string name);
}
