namespace Engine;

/// <summary>A bundle on its way, opened by a pool thread.</summary>
public sealed class BundleRequest : AsyncRequest
{
    internal BundleRequest(string path, Func<BundleFile> open) => Handover.Run(open, (file, error) =>
    {
        // Whatever goes wrong, somebody waits for the end.
        try
        {
            Bundle = file is null ? throw error! : Bundle.Add(file, path);
        }
        catch (Exception e)
        {
            Log.Error(Error = Bundle.Explain(path, e));
        }
        Progress = 1;
        IsDone = true;
    });

    public Bundle? Bundle { get; private set; }
    public string? Error { get; private set; }
}

/// <summary>
/// An asset on its way: pool threads fetch it with all that it needs, the main one makes the assets, over several frames
/// if they are many.
/// </summary>
public sealed class AssetRequest : AsyncRequest
{
    internal AssetRequest(Bundle bundle, string name, Func<AssetFile, EngineObject[]> choose)
    {
        List<AssetFetch> plan = bundle.NameOf(name) is { } packed ? AssetFetch.Plan(bundle, packed) : [];
        Handover.After(Task.WhenAll(plan.Select(fetch => fetch.Begin())), () =>
        {
            foreach (AssetFetch fetch in plan)
                Handover.Add(() => fetch.Finish());
            Handover.Add(() => Finish(() => choose(bundle.ReadFile(name))));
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
