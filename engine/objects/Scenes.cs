namespace Engine;

/// <summary>
/// The scene that is open. A change asked for anywhere happens between two frames: old objects go (persistent ones
/// stay), new ones are created, <see cref="Loaded"/> is raised, then their start hooks run.
/// </summary>
public static class Scenes
{
    private static readonly Dictionary<string, Action> mDefined = [];
    private static readonly Queue<SceneRequest> mWanted = [];
    /// <summary>Keeps what was prepared until somebody opens a scene.</summary>
    private static AssetRequest? mPrepared;

    public static string ActiveName { get; private set; } = "";
    public static event Action<string>? Loaded;

    /// <summary>
    /// Reads a scene with all that it needs, a little in each frame, so that <see cref="Load"/> has hardly anything left
    /// to do. Null when there is nothing to read.
    /// </summary>
    public static AsyncRequest? Prepare(string name) => mPrepared = SceneFile.FindAsync(name);

    /// <summary>A scene out of an open scene bundle, or an empty one registered with <see cref="Define"/>.</summary>
    public static AsyncRequest Load(string name)
    {
        var request = new SceneRequest(name);
        mWanted.Enqueue(request);
        return request;
    }

    /// <summary>A scene that code builds instead of a file; for tests and for the first scene of a program.</summary>
    public static void Define(string name, Action build) => mDefined[name] = build;

    /// <summary>
    /// Does the changes that were asked for so far; those asked for meanwhile wait for the next frame.
    /// </summary>
    internal static void Change()
    {
        for (int left = mWanted.Count; left > 0; left--)
            Change(mWanted.Dequeue());
    }

    internal static void Reset()
    {
        mDefined.Clear();
        mWanted.Clear();
        ActiveName = "";
        Loaded = null;
        mPrepared = null;
    }

    private static void Change(SceneRequest request)
    {
        Action? open = mDefined.TryGetValue(request.Name, out Action? build)
            ? () => OpenDefined(build)
            : SceneFile.Find(request.Name) is { } file ? file.Open : null;
        if (open is not null)
        {
            SceneTree.Clear(persistentToo: false);
            ActiveName = request.Name;
            Guard.Run(open);
            mPrepared = null;
            Guard.Run(Loaded, request.Name);
        }
        else
            Log.Error($"There is no scene \"{request.Name}\" to load.");
        request.Finish();
    }

    private static void OpenDefined(Action build)
    {
        new SceneSettings().Apply();
        build();
    }

    private sealed class SceneRequest(string name) : AsyncRequest
    {
        public string Name { get; } = name;

        public void Finish()
        {
            Progress = 1;
            IsDone = true;
        }
    }
}
