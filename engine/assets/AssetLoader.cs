namespace Engine;

/// <summary>
/// Loads one file of a bundle. Any thread may read its bytes, then the main thread creates the assets. Requests for the
/// same file share one instance until it is loaded, see <see cref="Bundle.GetLoader"/>.
/// </summary>
internal sealed class AssetLoader(Bundle bundle, string name)
{
    private readonly AssetReader? mReader = AssetReader.FindByExtension(Path.GetExtension(name));
    private readonly Lock mLock = new();
    private Task? mTask;
    private byte[] mBytes = [];
    private object? mPrepared;
    private Exception? mError;
    private bool mIsRead, mHasCreatedAssets;

    /// <summary>
    /// Returns the loaders of a file and of all files that it needs, directly or indirectly. Leaves out files that are
    /// already loaded. The loader of a file comes after the loaders of the files that it needs.
    /// </summary>
    public static List<AssetLoader> GetLoadOrder(Bundle bundle, string name)
    {
        var loaders = new List<AssetLoader>();
        var seen = new HashSet<string>();
        Add(bundle, name);
        return loaders;

        void Add(Bundle bundle, string name)
        {
            if (!seen.Add(name) || bundle.FindLoaded(name) is not null)
                return;
            foreach (string needed in bundle.GetNeededAssets(name))
                if (Bundle.FindContaining(needed) is { } other)
                    Add(other, needed);
            loaders.Add(bundle.GetLoader(name));
        }
    }

    /// <summary>Starts to read the file on a pool thread, unless that has already been started.</summary>
    public Task StartReading() => mTask ??= Task.Run(ReadBytes);

    /// <summary>
    /// Reads the file on this thread. If another thread is already reading it, waits until that thread has finished.
    /// </summary>
    public void ReadBytes()
    {
        lock (mLock)
        {
            if (mIsRead)
                return;
            mIsRead = true;
            try
            {
                mBytes = bundle.ReadBytes(name) ?? throw new InvalidDataException("the file isn't in the bundle");
                mPrepared = mReader?.Prepare(Bundle.GetResourcePath(name), mBytes);
            }
            catch (Exception e)
            {
                // CreateAssets logs the error on the main thread.
                mError = e;
            }
        }
    }

    /// <summary>
    /// Creates the assets of the file and returns them. If they exist already, returns the existing ones.
    /// </summary>
    public AssetFile CreateAssets()
    {
        if (bundle.IsDestroyed)
            return AssetFile.None;
        if (bundle.FindLoaded(name) is { } known)
            return known;
        // This loader has created the assets before, but they have been released since. The data that it has read can
        // be used only once, so read the file again.
        if (mHasCreatedAssets)
            return bundle.ReadFile(name);
        mHasCreatedAssets = true;
        // Two files can need each other. Store an empty result first: the other file then finds that, instead of
        // loading this file again without end.
        bundle.StoreLoaded(name, AssetFile.None);
        AssetFile file = CreateAssetFile();
        bundle.StoreLoaded(name, file);
        return file;
    }

    /// <summary>
    /// Creates the assets of the file. If the file can't be used, logs one error and returns an empty result, so that
    /// the file isn't read again.
    /// </summary>
    private AssetFile CreateAssetFile()
    {
        string path = Bundle.GetResourcePath(name);
        try
        {
            if (mError is not null)
                throw mError;
            if (mReader is null)
                throw new AssetException(path, "", "this type of file isn't supported");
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
        bundle.RaiseReadFailed();
        return AssetFile.None;
    }
}
