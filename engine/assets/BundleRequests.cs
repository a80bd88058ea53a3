namespace Engine;

/// <summary>A request to open a bundle. A pool thread reads the file.</summary>
public sealed class BundleRequest : AsyncRequest
{
    internal BundleRequest(string path, Func<BundleFile> open) =>
        MainThreadQueue.RunInBackground(open, (file, error) => Finish(path, file, error));

    public Bundle? Bundle { get; private set; }
    public string? Error { get; private set; }

    /// <param name="file">The open file; null if it can't be opened because of the error.</param>
    private void Finish(string path, BundleFile? file, Exception? error)
    {
        // The request must end even if something fails, because callers wait for it.
        try
        {
            if (file is null)
                throw error!;
            Bundle = Bundle.GetOrAdd(file, path);
        }
        catch (Exception e)
        {
            Error = Bundle.DescribeOpenError(path, e);
            Log.Error(Error);
        }
        Progress = 1;
        IsDone = true;
    }
}

/// <summary>
/// A request to load an asset. Pool threads read its file and all files that it needs. Then the main thread creates the
/// assets, over several frames if there are many.
/// </summary>
public sealed class AssetRequest : AsyncRequest
{
    /// <param name="choose">Returns those assets of the file that were requested.</param>
    internal AssetRequest(Bundle bundle, string name, Func<AssetFile, EngineObject[]> choose)
    {
        List<AssetLoader> loaders = [];
        if (bundle.GetPackedName(name) is { } packed)
            loaders = AssetLoader.GetLoadOrder(bundle, packed);
        Task allFilesAreRead = Task.WhenAll(loaders.Select(loader => loader.StartReading()));
        MainThreadQueue.RunAfter(allFilesAreRead, () =>
        {
            foreach (AssetLoader loader in loaders)
                MainThreadQueue.Enqueue(() => loader.CreateAssets());
            MainThreadQueue.Enqueue(() => Finish(() => choose(bundle.ReadFile(name))));
        });
    }

    /// <summary>The loaded asset; null if there is none, or if it has been released.</summary>
    public EngineObject? Asset => All.Length > 0 && !All[0].IsDestroyed ? All[0] : null;
    public EngineObject[] All { get; private set; } = [];

    private void Finish(Func<EngineObject[]> find)
    {
        try
        {
            All = find();
        }
        finally
        {
            Progress = 1;
            IsDone = true;
        }
    }
}
