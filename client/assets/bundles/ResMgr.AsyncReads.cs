using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <content>
/// Assets that are read over several frames, with the bundle that they need. A requester can leave a number, to which
/// the outcome is announced; such reads run one after another, in the order in which they were asked for.
/// </content>
public sealed partial class ResMgr
{
    private readonly HashSet<string> mLoadAssetingSet = [];
    private readonly HashSet<string> mAssetsPreloading = [];
    /// <summary>The announced read that is under way.</summary>
    private (string Path, long Requester)? mNotifyData;
    private readonly Queue<ResourceAsyncLoadData> mResourceAsyncLoadDatas = [];

    /// <summary>The assets of the level that is being entered.</summary>
    public List<string>? levelPreloadAssetList { get; set; }

    /// <summary>An announced read that waits for its turn.</summary>
    public readonly record struct ResourceAsyncLoadData(
        string path, Type? type, bool bNeedCache, long notifyData, bool bIsSubResources);

    public bool NeedDelayLoadResourceAsync() => mNotifyData is not null;

    /// <summary>Nobody waits for an announcement any more.</summary>
    public void ClearNotifyDatas()
    {
        mNotifyData = null;
        mResourceAsyncLoadDatas.Clear();
    }

    public IEnumerator LoadResourceABAsync(string abName, bool isSync)
    {
        if (!IsAbLoaded(abName))
            yield return KxCoroutine.Execute(LoadGameAB(abName, true, isSync, true));
    }

    public IEnumerator LoadResourceAsync(string path, Type? type, bool bNeedCache, long notifyData, bool isSync)
    {
        path = CommonHelper.StandardizePath(path);
        if (!BeginNotifying(new(path, type, bNeedCache, notifyData, bIsSubResources: false)))
            yield break;
        string name = GetABCacheKeyByAssetPath(path);
        yield return LoadResourceABAsync(name, isSync);

        EngineObject? asset = null;
        Bundle? bundle = GetABByName(name);
        if (mLoadAssetingSet.Contains(path))
        {
            while (mLoadAssetingSet.Contains(path))
                yield return null;
            asset = GetCacheObj(path);
        }
        else if (bundle != null)
        {
            mLoadAssetingSet.Add(path);
            try
            {
                string fullName = GetAssetFullPathInsideAssetBundle(path);
                if (isSync)
                    asset = bundle.Read(fullName, type);
                else
                {
                    AssetRequest reading = bundle.ReadAsync(fullName, type);
                    yield return reading;
                    asset = reading.Asset;
                }
            }
            finally
            {
                mLoadAssetingSet.Remove(path);
            }
        }
        mAssetsPreloading.Remove(path);
        if (asset != null && bNeedCache)
            AddCacheObj(path, asset);
        NotifyResourceLoaded(path, asset != null);
    }

    /// <summary>
    /// A routine that reads many assets into the cache. It ends with <see cref="KxEventType.OnAssetAllLoadComplete"/>
    /// also when some of them can't be read.
    /// </summary>
    public IEnumerator LoadAssets(List<string> assetPaths, bool isSync)
    {
        var waiting = new Queue<string>(assetPaths.Select(CommonHelper.StandardizePath));
        mAssetsPreloading.Clear();
        while (waiting.Count > 0 || mAssetsPreloading.Count > 0)
        {
            while (mAssetsPreloading.Count < ASSET_MAX_LOADING_COUNT && waiting.TryDequeue(out string? path))
                if (GetCacheObj(path) == null && mAssetsPreloading.Add(path))
                    KxCoroutine.Execute(LoadResourceAsync(path, null, true, 0, isSync));
            yield return null;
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
        EngineObject? asset = GetCacheObj(path);
        if (asset == null)
        {
            Bundle? bundle = GetABOfAsset(path);
            if (bundle == null)
            {
                StartRoutine(LoadResourceAsync(
                    path, typeof(Template), loadData.isNeedCache, loadData.notifyData, loadData.isSync));
                yield break;
            }
            string fullName = GetAssetFullPathInsideAssetBundle(path);
            if (loadData.isSync)
                asset = bundle.Read(fullName, typeof(Template));
            else
            {
                AssetRequest reading = bundle.ReadAsync(fullName, typeof(Template));
                yield return reading;
                asset = reading.Asset;
            }
            if (asset != null)
                AddCacheObj(path, asset);
        }
        loadData.finishedCallback?.Invoke(asset as Template, false);
    }

    /// <summary>False when the read has to wait for its turn.</summary>
    private bool BeginNotifying(ResourceAsyncLoadData read)
    {
        if (read.notifyData == 0)
            return true;
        if (NeedDelayLoadResourceAsync())
        {
            mResourceAsyncLoadDatas.Enqueue(read);
            return false;
        }
        mNotifyData = (read.path, read.notifyData);
        return true;
    }

    private void NotifyResourceLoaded(string path, bool isLoaded)
    {
        if (mNotifyData is { } waiting && waiting.Path == path)
        {
            try
            {
                KxEventType outcome = isLoaded ? KxEventType.OnResourceLoaded : KxEventType.OnResourceLoadedError;
                GlobalContext.eventDispatcher.Execute(outcome, waiting.Requester, path);
            }
            finally
            {
                mNotifyData = null;
            }
        }
        if (!NeedDelayLoadResourceAsync() && mResourceAsyncLoadDatas.TryDequeue(out ResourceAsyncLoadData next))
            KxCoroutine.Execute(next.bIsSubResources
                ? LoadSubResourcesAsync(next.path, next.type!, next.bNeedCache, next.notifyData)
                : LoadResourceAsync(next.path, next.type, next.bNeedCache, next.notifyData, false));
    }
}
