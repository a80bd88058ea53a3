namespace Engine;

/// <summary>A bundle on its way, opened by a pool thread.</summary>
public sealed class BundleRequest : AsyncRequest
{
    internal BundleRequest(string path, Func<BundleFile> open) => Handover.Run(open, (file, error) =>
    {
        if (file is not null) Bundle = Bundle.Add(file, path);
        else Log.Error(Error = Bundle.Explain(path, error!));
        Progress = 1;
        IsDone = true;
    });

    public Bundle? Bundle { get; private set; }
    public string? Error { get; private set; }
}

/// <summary>An asset on its way: a pool thread fetches the bytes, the main one makes the asset.</summary>
public sealed class AssetRequest : AsyncRequest
{
    internal AssetRequest(Bundle bundle, string name, Func<AssetFile, EngineObject[]> choose)
    {
        if (bundle.NameOf(name) is not { } packed || bundle.FindRead(packed) is not null)
        {
            Handover.Run(() => true, (_, _) => Finish(choose(bundle.ReadFile(name))));
            return;
        }
        Handover.Run(() => bundle.Fetch(packed), (found, error) =>
        {
            if (bundle.IsDestroyed) Finish([]);
            else Finish(choose(error is null ? bundle.Finish(packed, found.Bytes, found.Prepared) : bundle.Fail(packed, error)));
        });
    }

    public EngineObject? Asset => All is [{ } first, ..] && !first.IsDestroyed ? first : null;
    public EngineObject[] All { get; private set; } = [];

    private void Finish(EngineObject[] found)
    {
        All = found;
        Progress = 1;
        IsDone = true;
    }
}
