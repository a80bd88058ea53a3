namespace Engine.Tests.Objects;

/// <summary>Records the calls of its hooks. A test can also give it an action for each hook.</summary>
internal class HookRecorder : Behaviour
{
    /// <summary>
    /// The calls of all recorders in order, each as the name of the object and that of the hook, such as "door.created".
    /// </summary>
    public static List<string> Calls { get; } = [];

    /// <summary>The actions that the hooks run after they have recorded their call, by the name of the hook.</summary>
    public Dictionary<string, Action> Actions { get; } = [];

    /// <summary>Creates an object with a recorder.</summary>
    public static HookRecorder Create(string name, Transform? parent = null)
    {
        var owner = new SceneObject(name);
        owner.Transform.SetParent(parent);
        return owner.AddComponent<HookRecorder>();
    }

    /// <summary>Returns the calls since the last time, separated by spaces.</summary>
    public static string TakeCalls()
    {
        string calls = string.Join(' ', Calls);
        Calls.Clear();
        return calls;
    }

    protected internal override void OnCreated() => Record("created");
    protected internal override void OnEnabled() => Record("enabled");
    protected internal override void OnStart() => Record("start");
    protected internal override void OnFrame() => Record("frame");
    protected internal override void OnLate() => Record("late");
    protected internal override void OnDisabled() => Record("disabled");
    protected internal override void OnDestroyed() => Record("destroyed");

    private void Record(string hook)
    {
        Calls.Add($"{Name}.{hook}");
        if (Actions.TryGetValue(hook, out Action? action))
            action();
    }
}
