namespace Kestrun.Com;

/// <summary>Plays an entity's sounds where its model is.</summary>
public sealed class KxAudio() : KxComponent(COM_AUDIO), IAudio
{
    public void StopAudio(int soundId) => throw new NotImplementedException();
    public void PauseAudio() => throw new NotImplementedException();
    public void ResumeAudio() => throw new NotImplementedException();
    public void PlayAudio(string? path, int soundId, bool isLoop, float delay) => throw new NotImplementedException();
    public float GetCurrentVolume(string name) => throw new NotImplementedException();
    public void CleanAudiosOnMotionEnd() => throw new NotImplementedException();
    public void CleanAudiosOnMotionInterrupt() => throw new NotImplementedException();
}
