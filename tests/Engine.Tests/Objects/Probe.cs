namespace Engine.Tests.Objects;

/// <summary>Writes down which of its hooks run, and does in them what a test wants.</summary>
internal class Probe : Behaviour
{
    /// <summary>"name.hook" of all probes in the order of the calls.</summary>
    public static List<string> Calls { get; } = [];

    public Dictionary<string, Action> On { get; } = [];

    public static Probe Add(string name, Transform? parent = null)
    {
        var thing = new SceneObject(name);
        thing.Transform.SetParent(parent);
        return thing.AddComponent<Probe>();
    }

    /// <summary>The calls since the last time.</summary>
    public static string Take()
    {
        string calls = string.Join(' ', Calls);
        Calls.Clear();
        return calls;
    }

    protected internal override void OnCreated() => Note("created");
    protected internal override void OnEnabled() => Note("enabled");
    protected internal override void OnStart() => Note("start");
    protected internal override void OnFrame() => Note("frame");
    protected internal override void OnLate() => Note("late");
    protected internal override void OnDisabled() => Note("disabled");
    protected internal override void OnDestroyed() => Note("destroyed");

    private void Note(string hook)
    {
        Calls.Add($"{Name}.{hook}");
        if (On.TryGetValue(hook, out Action? action))
            action();
    }
}
