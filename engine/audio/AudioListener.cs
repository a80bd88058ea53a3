namespace Engine;

/// <summary>From where sounds in the world are heard; without one, from the main camera.</summary>
public sealed class AudioListener : Behaviour
{
    private static readonly List<AudioListener> mActive = [];

    /// <summary>Of everything but music, from 0 to 1.</summary>
    public static float Volume { get; set; } = 1;
    /// <summary>Holds all sounds where they are.</summary>
    public static bool Paused { get; set; }

    /// <summary>Null when nobody listens.</summary>
    internal static Transform? Ear
    {
        get
        {
            foreach (AudioListener listener in mActive)
                if (listener.Enabled)
                    return listener.Transform;
            return Camera.Main is { } camera ? camera.Transform : null;
        }
    }

    internal static void Reset() => (Volume, Paused) = (1, false);

    internal override void Activated() => mActive.Add(this);
    internal override void Deactivated() => mActive.Remove(this);
}
