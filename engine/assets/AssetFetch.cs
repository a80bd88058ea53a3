namespace Engine;

/// <summary>
/// A file's way from the archive to an asset: any thread may fetch it, the main one makes the asset. All that ask for the
/// file meanwhile share this one; see <see cref="Bundle.FetchOf"/>.
/// </summary>
internal sealed class AssetFetch(Bundle bundle, string name)
{
    private readonly AssetReader? mReader = AssetReader.For(Path.GetExtension(name));
    private readonly Lock mLock = new();
    private Task? mTask;
    private byte[] mBytes = [];
    private object? mPrepared;
    private Exception? mError;
    private bool mIsFetched, mIsFinished;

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
            plan.Add(bundle.FetchOf(name));
        }
    }

    /// <summary>Lets a pool thread fetch it, unless one does already.</summary>
    public Task Begin() => mTask ??= Task.Run(Fetch);

    /// <summary>Fetches it here and now; what comes second waits for the first.</summary>
    public void Fetch()
    {
        lock (mLock)
        {
            if (mIsFetched)
                return;
            mIsFetched = true;
            try
            {
                mBytes = bundle.ReadBytes(name) ?? throw new InvalidDataException("it isn't in its bundle");
                mPrepared = mReader?.Prepare(Bundle.PathOf(name), mBytes);
            }
            catch (Exception e)
            {
                mError = e;
            }
        }
    }

    /// <summary>Makes the asset, unless that was done in the meantime.</summary>
    public AssetFile Finish()
    {
        if (bundle.IsDestroyed)
            return AssetFile.None;
        if (bundle.FindRead(name) is { } known)
            return known;
        // Made for somebody who let go of it at once: what was fetched is used up.
        if (mIsFinished)
            return bundle.ReadFile(name);
        mIsFinished = true;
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
        bundle.TellUnreadable();
        return AssetFile.None;
    }
}
