namespace Engine;

/// <summary>
/// The position from which sounds in the world are heard. Without an enabled listener it is the position of the main
/// camera.
/// </summary>
public sealed class AudioListener : Behaviour
{
    private static readonly List<AudioListener> mActive = [];

    /// <summary>The volume of all sounds except music, from 0 to 1.</summary>
    public static float Volume { get; set; } = 1;
    /// <summary>Pauses all sounds.</summary>
    public static bool Paused { get; set; }

    /// <summary>
    /// The transform from which sounds are heard; null if there is neither a listener nor a main camera.
    /// </summary>
    internal static Transform? ActiveTransform
    {
        get
        {
            foreach (AudioListener listener in mActive)
                if (listener.Enabled)
                    return listener.Transform;
            return Camera.Main?.Transform;
        }
    }

    internal static void Reset()
    {
        Volume = 1;
        Paused = false;
    }

    internal override void OnActivated() => mActive.Add(this);
    internal override void OnDeactivated() => mActive.Remove(this);
}
