namespace Engine;

/// <summary>Many small moving pictures or meshes, simulated on the CPU and drawn in one call.</summary>
public sealed class ParticleSystem : Renderer
{
    public bool IsPlaying => throw new NotImplementedException();
    public bool IsPaused => throw new NotImplementedException();
    public int ParticleCount => throw new NotImplementedException();
    public bool IsAlive => throw new NotImplementedException();
    public float Duration { get; set; } = 5;
    public bool Loop { get; set; } = true;
    public bool PlayOnEnable { get; set; } = true;
    public float Speed { get; set; } = 1;
    public override Bounds Bounds => throw new NotImplementedException();

    public void PlayEffect(bool withChildren = true) => throw new NotImplementedException();
    /// <summary>Nothing new comes; what lives ages on.</summary>
    public void StopEffect(bool withChildren = true) => throw new NotImplementedException();
    public void Pause(bool withChildren = true) => throw new NotImplementedException();
    public void Clear(bool withChildren = true) => throw new NotImplementedException();
    public void Simulate(float seconds, bool withChildren = true, bool restart = true) => throw new NotImplementedException();
}
