namespace Engine;

/// <summary>
/// Changes the scene. <see cref="Load"/> can be called at any time, but the scene changes only between two frames: the
/// old objects are destroyed (except persistent ones), the new ones are created, <see cref="Loaded"/> is raised, and
/// then the start hooks run.
/// </summary>
public static class Scenes
{
    private static readonly Dictionary<string, Action> mDefined = [];
    private static readonly Queue<SceneRequest> mRequests = [];
    /// <summary>
    /// The last request of <see cref="Prepare"/>. It keeps the assets of the prepared scene in memory until a scene
    /// opens.
    /// </summary>
    private static AssetRequest? mPrepared;

    public static string ActiveName { get; private set; } = "";
    public static event Action<string>? Loaded;
    /// <summary>Raised with the name of a requested scene that doesn't exist. The old scene stays open then.</summary>
    public static event Action<string>? NotFound;

    /// <summary>
    /// Reads a scene and all assets that it needs over several frames, so that <see cref="Load"/> takes less time.
    /// Returns null if no open bundle contains the scene.
    /// </summary>
    public static AsyncRequest? Prepare(string name)
    {
        mPrepared = SceneFile.FindAsync(name);
        return mPrepared;
    }

    /// <summary>Opens a scene from an open bundle, or one that was registered with <see cref="Define"/>.</summary>
    public static AsyncRequest Load(string name)
    {
        var request = new SceneRequest(name);
        mRequests.Enqueue(request);
        return request;
    }

    /// <summary>
    /// Registers a scene whose objects are created by code instead of being read from a file. Tests use this, and so
    /// does the first scene of a program.
    /// </summary>
    public static void Define(string name, Action build) => mDefined[name] = build;

    /// <summary>
    /// Opens all scenes that have been requested. If code requests further scenes during this, they open in the next
    /// frame.
    /// </summary>
    internal static void Change()
    {
        int requestCount = mRequests.Count;
        for (int i = 0; i < requestCount; i++)
            Change(mRequests.Dequeue());
    }

    internal static void Reset()
    {
        mDefined.Clear();
        mRequests.Clear();
        ActiveName = "";
        Loaded = null;
        NotFound = null;
        mPrepared = null;
    }

    private static void Change(SceneRequest request)
    {
        Action? open = FindOpenMethod(request.Name);
        if (open is not null)
        {
            SceneTree.Clear(includePersistent: false);
            ActiveName = request.Name;
            Guard.Run(open);
            mPrepared = null;
            Guard.Run(Loaded, request.Name);
        }
        else
        {
            Log.Error($"There is no scene \"{request.Name}\" to load.");
            Guard.Run(NotFound, request.Name);
        }
        request.Finish();
    }

    /// <summary>Returns a method that creates the objects of a scene, or null if there is no such scene.</summary>
    private static Action? FindOpenMethod(string name)
    {
        if (mDefined.TryGetValue(name, out Action? build))
            return () => OpenSceneFromCode(build);
        SceneFile? file = SceneFile.Find(name);
        return file is null ? null : file.OpenScene;
    }

    private static void OpenSceneFromCode(Action build)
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
