using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <content>
/// Assets that are read over several frames, with the bundle that they need. A requester can leave a number, to which
/// the outcome is announced; such reads run one after another, in the order in which they were asked for.
/// </content>
public sealed partial class ResMgr
{
    private readonly Queue<ResourceAsyncLoadData> mResourceAsyncLoadDatas = [];
    /// <summary>An announced read is under way, or its outcome is being told.</summary>
    private bool mIsNotifying;
    /// <summary>The one that is under way.</summary>
    private ResourceAsyncLoadData mNotifyData;

    /// <summary>The assets of the level that is being entered.</summary>
    public List<string>? levelPreloadAssetList { get; set; }

    /// <summary>What is to be read, and what wants to hear of it.</summary>
    public readonly record struct ResourceAsyncLoadData(
        string path, Type? type, bool bNeedCache, long notifyData, bool bIsSubResources);

    [Given] public bool NeedDelayLoadResourceAsync() => mIsNotifying;

    /// <summary>Nobody waits for an announcement any more.</summary>
    public void ClearNotifyDatas()
    {
        mIsNotifying = false;
        mNotifyData = default;
        mResourceAsyncLoadDatas.Clear();
    }

    /// <summary>
    /// Says that an asset will be wanted soon. What can be done without the main thread is done by then, as far as its
    /// bundle is open.
    /// </summary>
    public void Fetch(string path)
    {
        path = CommonHelper.StandardizePath(path);
        Bundle? bundle = IsResourceLoaded(path) ? null : GetABOfAsset(path);
        if (bundle != null)
            bundle.Fetch(GetAssetFullPathInsideAssetBundle(path));
    }

    public IEnumerator LoadResourceABAsync(string abName, bool isSync)
    {
        if (!IsAbLoaded(abName))
            yield return KxCoroutine.Execute(LoadGameAB(abName, true, isSync, true));
    }

    public IEnumerator LoadResourceAsync(string path, Type? type, bool bNeedCache, long notifyData, bool isSync) =>
        Load(new(CommonHelper.StandardizePath(path), type, bNeedCache, notifyData, bIsSubResources: false), isSync);

    /// <summary>
    /// A routine that reads many assets into the cache. It ends with <see cref="KxEventType.OnAssetAllLoadComplete"/>
    /// also when some of them can't be read.
    /// </summary>
    public IEnumerator LoadAssets(List<string> assetPaths, bool isSync)
    {
        var waiting = new Queue<string>(assetPaths.Select(CommonHelper.StandardizePath));
        var loading = new List<Routine?>();
        while (waiting.Count > 0 || loading.Count > 0)
        {
            while (loading.Count < ASSET_MAX_LOADING_COUNT && waiting.TryDequeue(out string? path))
                if (GetCacheObj(path) == null)
                    loading.Add(KxCoroutine.Execute(LoadResourceAsync(path, null, true, 0, isSync)));
            yield return null;
            loading.RemoveAll(load => load is not { IsDone: false });
        }
        GlobalContext.eventDispatcher.Execute(KxEventType.OnAssetAllLoadComplete, 0L);
    }

    /// <summary>
    /// A routine that hands an entity's template over. Where the bundle isn't open yet, only the requester's number
    /// hears of it.
    /// </summary>
    public IEnumerator LoadEntityGameObject(EntityGameObjectLoadData loadData)
    {
        string path = CommonHelper.StandardizePath(loadData.path);
        EngineObject? asset = GetCacheObj(path, typeof(Template));
        if (asset == null)
        {
            var read = new ResourceAsyncLoadData(path, typeof(Template), true, loadData.notifyData, false);
            if (GetABOfAsset(path) == null)
            {
                StartRoutine(Load(read with { bNeedCache = loadData.isNeedCache }, loadData.isSync));
                yield break;
            }
            var reading = new Reading(this, read);
            yield return reading.Run(loadData.isSync);
            asset = reading.Found.FirstOrDefault();
        }
        loadData.finishedCallback?.Invoke(asset, false);
        // As where the bundle had to be opened: what waits for something that doesn't exist makes do with something else.
        if (asset == null)
            GlobalContext.eventDispatcher.Execute(KxEventType.OnResourceLoadedError, loadData.notifyData, path);
    }

    private IEnumerator Load(ResourceAsyncLoadData read, bool isSync)
    {
        if (read.notifyData != 0)
        {
            if (mIsNotifying)
            {
                // What asks twice hears once.
                if (read != mNotifyData && !mResourceAsyncLoadDatas.Contains(read))
                    mResourceAsyncLoadDatas.Enqueue(read);
                yield break;
            }
            mIsNotifying = true;
            mNotifyData = read;
        }
        var reading = new Reading(this, read);
        // Whatever happens to a routine of its own, the wait for it ends.
        yield return StartRoutine(reading.Run(isSync));
        if (read.notifyData != 0 && read == mNotifyData)
            Notify(read, reading.Found.Length > 0);
    }

    private void Notify(ResourceAsyncLoadData read, bool isLoaded)
    {
        // Whoever asks from now on, asks anew.
        mNotifyData = default;
        try
        {
            GlobalContext.eventDispatcher.Execute(
                isLoaded ? KxEventType.OnResourceLoaded : KxEventType.OnResourceLoadedError, read.notifyData, read.path);
        }
        finally
        {
            // Unless everything was cleared meanwhile, and another one has begun.
            if (mNotifyData == default)
            {
                mIsNotifying = false;
                if (mResourceAsyncLoadDatas.TryDequeue(out ResourceAsyncLoadData next))
                    KxCoroutine.Execute(Load(next, false));
            }
        }
    }

    /// <summary>One asset, or what lies within it, on its way into the cache.</summary>
    private sealed class Reading(ResMgr loader, ResourceAsyncLoadData read)
    {
        /// <summary>Empty when there is no such asset.</summary>
        public EngineObject[] Found { get; private set; } = [];

        public IEnumerator Run(bool isSync)
        {
            yield return loader.LoadResourceABAsync(GetABCacheKeyByAssetPath(read.path), isSync);
            Bundle? bundle = loader.GetABOfAsset(read.path);
            if (bundle == null)
                yield break;
            string name = GetAssetFullPathInsideAssetBundle(read.path);
            if (read.bIsSubResources)
            {
                AssetRequest parts = bundle.ReadWithSubsAsync(name, read.type!);
                yield return parts;
                Found = parts.All;
                if (read.bNeedCache)
                    loader.CacheAll(Found, read.path[..Math.Max(0, read.path.LastIndexOf('/'))]);
                yield break;
            }
            EngineObject? asset;
            if (isSync)
                asset = bundle.Read(name, read.type);
            else
            {
                AssetRequest request = bundle.ReadAsync(name, read.type);
                yield return request;
                asset = request.Asset;
            }
            if (asset == null)
                yield break;
            Found = [asset];
            if (read.bNeedCache)
                loader.AddCacheObj(read.path, asset);
        }
    }
}
