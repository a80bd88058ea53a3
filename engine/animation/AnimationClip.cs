namespace Engine;

public enum WrapMode { Once, Loop, ClampForever }

/// <summary>Curves over time, bound by path below the object that plays them.</summary>
public sealed class AnimationClip : EngineObject
{
    public float Length => throw new NotImplementedException();
    public WrapMode Wrap { get; set; }
    public void Sample(SceneObject root, float time) => throw new NotImplementedException();
}
