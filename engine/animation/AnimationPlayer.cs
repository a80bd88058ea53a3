namespace Engine;

public enum AnimationCulling { Always, WhenVisible }

/// <summary>Plays and blends clips on the tree below its object.</summary>
public sealed class AnimationPlayer : Behaviour, IEnumerable<AnimationState>
{
    public AnimationClip? Clip { get; set; }
    public bool PlayAutomatically { get; set; } = true;
    public AnimationCulling Culling { get; set; }
    public bool IsPlaying => throw new NotImplementedException();

    public void AddClip(AnimationClip clip, string name) => throw new NotImplementedException();
    public void RemoveClip(string name) => throw new NotImplementedException();
    public AnimationState? this[string name] => throw new NotImplementedException();
    public bool IsPlayingClip(string name) => throw new NotImplementedException();

    /// <summary>False when there is no such clip. Stops the others of its layer.</summary>
    public bool PlayClip(string name) => throw new NotImplementedException();
    public bool CrossFade(string name, float seconds = 0.3f) => throw new NotImplementedException();
    public void StopClips() => throw new NotImplementedException();
    public void StopClip(string name) => throw new NotImplementedException();
    /// <summary>Poses the tree now, with every state's time as it is.</summary>
    public void SampleNow() => throw new NotImplementedException();

    public IEnumerator<AnimationState> GetEnumerator() => throw new NotImplementedException();
    System.Collections.IEnumerator System.Collections.IEnumerable.GetEnumerator() => GetEnumerator();
}

/// <summary>One clip in a player. A clip that ran once stops with its time at exactly 0; a clamped one counts on.</summary>
public sealed class AnimationState
{
    internal AnimationState() { }
    public string Name => throw new NotImplementedException();
    public AnimationClip Clip => throw new NotImplementedException();
    public bool Enabled { get; set; }
    public float Weight { get; set; }
    public float Time { get; set; }
    /// <summary>Time by length, not wrapped.</summary>
    public float NormalizedTime { get; set; }
    public float Speed { get; set; } = 1;
    public int Layer { get; set; }
    public WrapMode Wrap { get; set; }
    public float Length => throw new NotImplementedException();
    /// <summary>Limits the clip to this node and what is below it.</summary>
    public void AddMixing(Transform node) => throw new NotImplementedException();
    public void RemoveMixing(Transform node) => throw new NotImplementedException();
}
