namespace Engine;

/// <summary>
/// The scene that is open. A change asked for anywhere happens between two frames: old objects go (persistent ones
/// stay), new ones are created, <see cref="Loaded"/> is raised, then their start hooks run.
/// </summary>
public static class Scenes
{
    public static string ActiveName => throw new NotImplementedException();
    public static event Action<string>? Loaded;

    /// <summary>A scene out of an open scene bundle, or an empty one registered with <see cref="Define"/>.</summary>
    public static AsyncRequest Load(string name) => throw new NotImplementedException();

    /// <summary>A scene that code builds instead of a file; for tests and for the first scene of a program.</summary>
    public static void Define(string name, Action build) => throw new NotImplementedException();
}
