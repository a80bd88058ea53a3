namespace Engine;

/// <summary>A request to open a bundle. A pool thread reads the file.</summary>
public sealed class BundleRequest : AsyncRequest
{
    internal BundleRequest(string path, Func<BundleFile> open) => MainThreadQueue.RunInBackground(open, (file, error) =>
    {
        // The request must end even if something fails, because callers wait for it.
        try
        {
            Bundle = file is null ? throw error! : Bundle.Add(file, path);
        }
        catch (Exception e)
        {
            Log.Error(Error = Bundle.DescribeOpenError(path, e));
        }
        Progress = 1;
        IsDone = true;
    });

    public Bundle? Bundle { get; private set; }
    public string? Error { get; private set; }
}

/// <summary>
/// A request to load an asset. Pool threads read its file and all files that it needs. Then the main thread creates the
/// assets, over several frames if there are many.
/// </summary>
public sealed class AssetRequest : AsyncRequest
{
    internal AssetRequest(Bundle bundle, string name, Func<AssetFile, EngineObject[]> choose)
    {
        List<AssetLoader> plan = bundle.GetPackedName(name) is { } packed ? AssetLoader.GetLoadOrder(bundle, packed) : [];
        MainThreadQueue.RunAfter(Task.WhenAll(plan.Select(loader => loader.StartReading())), () =>
        {
            foreach (AssetLoader loader in plan)
                MainThreadQueue.Enqueue(() => loader.CreateAssets());
            MainThreadQueue.Enqueue(() => Finish(() => choose(bundle.ReadFile(name))));
        });
    }

    public EngineObject? Asset => All is [{ } first, ..] && !first.IsDestroyed ? first : null;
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
