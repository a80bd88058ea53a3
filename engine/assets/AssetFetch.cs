namespace Engine;

/// <summary>A file's way from the archive to an asset: any thread may fetch it, the main one makes the asset.</summary>
internal sealed class AssetFetch(Bundle bundle, string name)
{
    private readonly AssetReader? mReader = AssetReader.For(Path.GetExtension(name));
    private byte[] mBytes = [];
    private object? mPrepared;
    private Exception? mError;

    /// <summary>
    /// A file and those that it names, directly or by way of others, as far as they weren't read yet: in an order in
    /// which each finds its own.
    /// </summary>
    public static List<AssetFetch> Plan(Bundle bundle, string name)
    {
        var plan = new List<AssetFetch>();
        var seen = new HashSet<string>();
        Add(bundle, name);
        return plan;

        void Add(Bundle bundle, string name)
        {
            if (!seen.Add(name) || bundle.FindRead(name) is not null)
                return;
            foreach (string needed in bundle.NeedsOf(name))
                if (Bundle.FindWith(needed) is { } other)
                    Add(other, needed);
            plan.Add(new(bundle, name));
        }
    }

    public AssetFetch Fetch()
    {
        try
        {
            mBytes = bundle.ReadBytes(name) ?? throw new InvalidDataException("it isn't in its bundle");
            mPrepared = mReader?.Prepare(Bundle.PathOf(name), mBytes);
        }
        catch (Exception e)
        {
            mError = e;
        }
        return this;
    }

    /// <summary>Makes the asset, unless somebody else did in the meantime.</summary>
    public AssetFile Finish()
    {
        if (bundle.IsDestroyed)
            return AssetFile.None;
        if (bundle.FindRead(name) is { } known)
            return known;
        // What it names may name it in turn: that one finds nothing here, instead of going round for ever.
        bundle.Remember(name, AssetFile.None);
        AssetFile file = Make();
        bundle.Remember(name, file);
        return file;
    }

    /// <summary>A file that can't be used costs one line in the log, and isn't tried again.</summary>
    private AssetFile Make()
    {
        string path = Bundle.PathOf(name);
        try
        {
            if (mError is not null)
                throw mError;
            if (mReader is null)
                throw new AssetException(path, "", "nothing reads such files");
            var source = new BundleSource(bundle, name, mBytes) { Prepared = mPrepared };
            mReader.Read(source);
            return new([.. source.Assets]);
        }
        catch (AssetException e)
        {
            Log.Error(e.Message);
        }
        catch (Exception e)
        {
            Log.Error(AssetException.Describe(path, "", $"{e.GetType().Name}: {e.Message}"));
        }
        return AssetFile.None;
    }
}
